/*
 * Leads one path to the list of phrases, imported on demand.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const speechRecognitionRoutes: Routes = [
  page('speech-recognition', () => import('./speech-recognition-list.page')),
];
