/*
 * Loads the environment, sets the time zone and only then starts Angular; a failure in any of
 * these steps ends in showFailure.
 */
import { bootstrapApplication } from '@angular/platform-browser';
import { ConfigurationError, loadEnvironment } from '@core/config/app-config';
import { keepTimeOf } from '@core/util/timestamp';
import { AppComponent } from './app.component';
import { appConfig } from './app.config';
import { showStartFailure } from './start-failure';

/**
 * Only a ConfigurationError has its message shown on screen; other errors go to the console alone.
 */
function showFailure(error: unknown) {
  console.error(error);
  showStartFailure(error instanceof ConfigurationError ? error.message : undefined);
}

loadEnvironment()
  .then(({ timeZone = 'Europe/Madrid' }) => {
    keepTimeOf(timeZone);
    return bootstrapApplication(AppComponent, appConfig);
  })
  .catch(showFailure);
