import { bootstrapApplication } from '@angular/platform-browser';
import { ConfigurationError, loadEnvironment } from '@core/config/app-config';
import { AppComponent } from './app.component';
import { appConfig } from './app.config';

function showFailure(error: unknown) {
  console.error(error);
  const line = document.createElement('p');
  line.setAttribute('role', 'alert');
  line.style.cssText = 'font: 1.1rem system-ui; margin: 30vh auto; max-width: 32rem; text-align: center';
  line.textContent =
    error instanceof ConfigurationError
      ? error.message
      : 'La consola no ha podido arrancar. Vuelva a abrirla.';
  document.body.replaceChildren(line);
}

// Whoever comes for the first time signs in, and the others need most of what comes with that page.
void import('./login/login.page');

loadEnvironment()
  .then(() => bootstrapApplication(AppComponent, appConfig))
  .catch(showFailure);
