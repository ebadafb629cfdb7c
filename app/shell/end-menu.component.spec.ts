/*
 * Checks that a failed first load leaves the side menu empty but able to recover: content stays
 * unset after the failure, so opening the menu loads again.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { EndMenuComponent } from './end-menu.component';

@Component({ template: 'Acciones' })
class Actions {}

describe('the place of a side menu', () => {
  it('asks again on opening for what the network did not bring', async () => {
    const load = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue(Actions);
    const fixture = TestBed.createComponent(EndMenuComponent);
    fixture.componentRef.setInput('menu', { id: 'usuarios-list', load });
    // Set after the menu, because this setter starts loading at once and reads it.
    fixture.componentRef.setInput('inUse', true);
    await fixture.whenStable();
    fixture.detectChanges();
    const menu = (fixture.nativeElement as HTMLElement).querySelector('ion-menu')!;
    expect(menu.textContent).not.toContain('Acciones');

    menu.dispatchEvent(new CustomEvent('ionWillOpen'));
    // The second load ends asynchronously, so rendering is repeated until the text appears.
    await vi.waitFor(() => {
      fixture.detectChanges();
      expect(menu.textContent).toContain('Acciones');
    });
  });
});
