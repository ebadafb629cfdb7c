import { clientStart } from '@core/plugins/client-start';

/** The last word where nothing else can be shown: the page itself is missing. */
export function showStartFailure(text = 'La consola no ha podido arrancar. Vuelva a abrirla.'): void {
  const line = document.createElement('p');
  line.setAttribute('role', 'alert');
  line.style.cssText = 'font: 1.1rem system-ui; margin: 30vh auto; max-width: 32rem; text-align: center';
  line.textContent = text;
  document.body.replaceChildren(line);
  clientStart()?.failed?.();
}
