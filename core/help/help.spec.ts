import { Component } from '@angular/core';
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { ApiUserStore } from '@core/api/api-user-store';
import { OverlayStage, provideCore, settle } from '@core/testing/core-testing';
import { ModalController } from '@ionic/angular';
import { HelpButtonComponent } from './help-button.component';
import { HelpViewComponent } from './help-view.component';

/**
 * Holds a part for either side of one permission, three ways to run code (onerror, a javascript:
 * link, a script), and things that must survive cleaning: class, style, image and diagram text.
 */
const BODY = `
  <h2 class="titulo" style="color: red">Tarifas</h2>
  <p hasPermission="servicios.edit.importe" id="con">Puede cambiar el importe.</p>
  <p hasPermission="!servicios.edit.importe" id="sin">Pida el cambio a su supervisor.</p>
  <img src="assets/icon/lang.svg" onerror="steal()" />
  <a href="javascript:steal()" id="link">x</a>
  <script>steal()</script>
  <pre class="mermaid">flowchart LR; A --> B</pre>`;

@Component({
  imports: [HelpButtonComponent],
  template: `
    <help-button
      idx="tarifas"
      (helpClosed)="heard.push('closed')"
      (helpOpened)="heard.push('opened')"
      (loadingChanged)="heard.push($event)"
    />
  `,
})
class Host {
  heard: unknown[] = [];
}

describe('help', () => {
  // The mocked user holds this very array, so it is emptied in place before each test. Fill it
  // before detectChanges, when the directive copies it into a Set.
  const permissions: string[] = [];
  let stage: OverlayStage;
  beforeEach(() => {
    stage = new OverlayStage();
    permissions.length = 0;
    TestBed.configureTestingModule({
      providers: [...provideCore(), { provide: ModalController, useValue: stage }],
    });
    vi.spyOn(TestBed.inject(ApiUserStore), 'user', 'get').mockReturnValue({ permissions } as never);
  });

  it('asks once however often one clicks, and tells the menu around it', async () => {
    const fixture = TestBed.createComponent(Host);
    fixture.detectChanges();
    const { heard } = fixture.componentInstance;
    const button = (fixture.nativeElement as HTMLElement).querySelector<HTMLElement>('help-button')!;
    const http = TestBed.inject(HttpTestingController);
    // The first click sets loading before it awaits anything, so the second returns early;
    // expectOne would fail on two requests.
    button.click();
    button.click();
    const request = http.expectOne(({ url }) => url.endsWith('/help'));
    expect(request.request.body).toEqual({ idx: 'tarifas', sep: '' });
    request.flush({ body: BODY });
    for (let tick = 0; tick < 3; tick++) await settle();
    // Loading ends in the finally block, before the overlay is shown, hence false ahead of
    // "opened".
    expect(heard).toEqual(['help-tarifas', false, 'opened']);
    await stage.shown[0].dismiss();
    await settle();
    expect(heard.at(-1)).toBe('closed');

    button.click();
    http.expectOne(({ url }) => url.endsWith('/help')).flush(null, { status: 500, statusText: 'x' });
    for (let tick = 0; tick < 3; tick++) await settle();
    // After the failed request the count stays at 1, the overlay of the first round, and loading
    // still returns to false, so the button can be used again.
    expect([stage.shown.length, heard.slice(-2)]).toEqual([1, ['help-tarifas', false]]);
  });

  // Without permissions, the mark "!servicios.edit.importe" gives has = false against without =
  // true; they differ, so "sin" stays visible. For "con" both are false, which hides it.
  it.each([
    [[], ['sin']],
    [['servicios.edit.importe'], ['con']],
  ])('with the permissions %j shows the part %j, and nothing that could act', (held, shown) => {
    permissions.push(...held);
    const fixture = TestBed.createComponent(HelpViewComponent);
    fixture.componentRef.setInput('initialize', { body: BODY });
    fixture.detectChanges();
    const help = (fixture.nativeElement as HTMLElement).querySelector('.help')!;
    expect([...help.querySelectorAll('p:not(.hidden)')].map(({ id }) => id)).toEqual(shown);
    expect(help.querySelector('script, [onerror], [href^="javascript"]')).toBeNull();
    expect(help.querySelector('h2.titulo')?.getAttribute('style')).toContain('red');
    expect(help.querySelector('.mermaid')?.textContent).toContain('A --> B');
    expect(help.querySelector('img')?.getAttribute('src')).toBe('assets/icon/lang.svg');
  });
});
