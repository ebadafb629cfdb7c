/*
 * Builds the address of a picture from the current theme and, where the device remembers one, the
 * prefix of the fleet's own pictures. A new src and a change of theme both run setLogoUrl, which
 * passes its result to the template through imgUrl.
 */
import { Component, DestroyRef, inject, Input, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { AppConfig } from '@core/config/app-config';
import { ThemeService } from '@core/themes/theme.service';
import { FlotasService } from '../flotas.service';

/** A picture of the current theme, or the client's fleet's own in its place. */
@Component({
  selector: 'app-logo-flota',
  styles: `
    :host,
    img {
      display: block;
      width: 100%;
    }
  `,
  template: `
    @if (imgUrl(); as url) {
      <img alt="logo" [src]="url" (error)="useOwnPicture()" />
    }
  `,
})
export class LogoFlotaComponent {
  private readonly theme = inject(ThemeService);
  private readonly flotas = inject(FlotasService);
  readonly imgUrl = signal('');
  private path = '';

  @Input() set src(path: string) {
    this.path = path;
    void this.setLogoUrl();
  }

  constructor() {
    this.theme.changed.pipe(takeUntilDestroyed(inject(DestroyRef))).subscribe(() => void this.setLogoUrl());
  }

  async setLogoUrl(): Promise<void> {
    const prefix = await this.flotas.logoPrefix();
    // Without a path the url is empty too, and the template draws no image.
    const url = this.path && prefix + this.theme.resource(this.path);
    if (prefix && AppConfig.debugEnabled) console.log(`LogoFlotaComponent.setLogoUrl() => ${url}`);
    this.imgUrl.set(url);
  }

  /** The fleet may have no picture for this place. */
  useOwnPicture(): void {
    // Leaves out the prefix until the next src or change of theme tries it again.
    this.imgUrl.set(this.theme.resource(this.path));
  }
}
