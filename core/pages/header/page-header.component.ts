import { NgTemplateOutlet } from '@angular/common';
import { booleanAttribute, Component, Input } from '@angular/core';
import type { Exit, Presence } from '@core/base/presence';
import { HelpButtonComponent } from '@core/help/help-button.component';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonHeader,
  IonIcon,
  IonMenuButton,
  IonProgressBar,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronBack, closeCircle, optionsOutline } from 'ionicons/icons';

addIcons({ chevronBack, closeCircle, optionsOutline });

/** What the header needs of its page; every `AbstractComponent` has it. */
interface HeadedPage {
  readonly presence: Presence;
  readonly contrastarTitulos: boolean;
  close(): Promise<void>;
}

/**
 * The header of every page, however it is shown: the way out, the title with the record's own name, buttons, help, and
 * the button of the side menu while that one doesn't stand beside the page.
 *
 *     <page-header [page]="this" [title]="'legal.legal' | translate" help="legal">
 *       <ion-button headerEnd …>
 *       <ion-toolbar>a further line</ion-toolbar>
 *     </page-header>
 *
 * Buttons marked `headerStart` stand after the title, where they can come and go without moving the others; those
 * marked `headerEnd` stand at the end.
 */
@Component({
  selector: 'page-header',
  imports: [
    HelpButtonComponent,
    IonBackButton,
    IonButton,
    IonButtons,
    IonHeader,
    IonIcon,
    IonMenuButton,
    IonProgressBar,
    IonToolbar,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  styleUrl: './page-header.component.css',
  template: `
    @let presence = page.presence;
    @if (presence.hasHeader) {
      <ion-header>
        <ion-toolbar
          class="page-bar"
          [class.contrast]="page.contrastarTitulos"
          [class.in-panel]="presence.shown === 'embedded'"
        >
          <ion-buttons slot="start">
            @switch (exit ?? presence.exit) {
              @case ('back') {
                @if (presence.shown === 'page') {
                  <ion-back-button [defaultHref]="backTo" [text]="'buttons.back' | translate" />
                } @else {
                  <ion-button class="back" (click)="page.close()">
                    <ion-icon slot="start" name="chevron-back" aria-hidden="true" />
                    <span>{{ 'buttons.back' | translate }}</span>
                  </ion-button>
                }
              }
              @case ('close') {
                <ion-button
                  id="dismissModalButton"
                  [attr.aria-label]="'buttons.close' | translate"
                  [title]="'buttons.close' | translate"
                  (click)="page.close()"
                >
                  <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
                </ion-button>
              }
              @case ('menu') {
                <ion-menu-button id="menuButton" menu="main" [attr.aria-label]="'menu.menu' | translate" />
              }
            }
          </ion-buttons>
          <div class="heading">
            <h1>
              <span>{{ title }}</span>
              @if (name) {
                <small>{{ name }}</small>
              }
            </h1>
            <ion-buttons><ng-content select="[headerStart]" /></ion-buttons>
          </div>
          <ion-buttons slot="end">
            <ng-content select="[headerEnd]" />
            @if (help) {
              <help-button [idx]="help" />
            }
            @if (presence.menuId && !presence.isMenuBeside) {
              <ion-button
                id="menuButton"
                [attr.aria-expanded]="!!presence.sideMenu?.isOpen()"
                [attr.aria-label]="'common.opciones' | translate"
                [title]="'common.opciones' | translate"
                (click)="presence.sideMenu?.toggle()"
              >
                <ion-icon slot="icon-only" name="options-outline" aria-hidden="true" />
              </ion-button>
            }
          </ion-buttons>
          @if (loading) {
            <ion-progress-bar type="indeterminate" [attr.aria-label]="'common.loading' | translate" />
          }
        </ion-toolbar>
        <ng-container [ngTemplateOutlet]="more" />
      </ion-header>
    } @else {
      <div class="no-bar"><ng-container [ngTemplateOutlet]="more" /></div>
    }
    <ng-template #more><ng-content /></ng-template>
  `,
})
export class PageHeader {
  @Input({ required: true }) page!: HeadedPage;
  /** Already translated. */
  @Input({ required: true }) title!: string;
  /** Whose record it is. */
  @Input() name?: string | null;
  /** Topic of the help button. */
  @Input() help?: string;
  @Input({ transform: booleanAttribute }) loading = false;
  /** Another way out than the page would have: "none" for one that must be answered, "menu" for the first of all. */
  @Input() exit?: Exit | 'menu';
  /** Where the way back leads when no page lies below. */
  @Input() backTo = '/home';
}
