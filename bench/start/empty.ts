/*
 * Boots a component that has only a heading inside Ionic's app and content elements, with zone
 * change detection and iOS mode, and no routes.
 */
import { Component, provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { IonApp, IonContent } from '@ionic/angular';
import { provideIonicAngular } from '@ionic/angular/provide';

@Component({
  selector: 'app-root',
  imports: [IonApp, IonContent],
  template: `<ion-app
    ><ion-content><h1>Quendra</h1></ion-content></ion-app
  >`,
})
class EmptyPage {}

void bootstrapApplication(EmptyPage, {
  providers: [provideZoneChangeDetection({ eventCoalescing: true }), provideIonicAngular({ mode: 'ios' })],
});
