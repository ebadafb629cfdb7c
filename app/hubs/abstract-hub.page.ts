import { Directive, inject, ViewChild } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { painted } from '@core/util/pause';
import type { Flota } from '../flotas/flota.model';
import { FlotasService } from '../flotas/flotas.service';
import { isOffered } from '../shell/entry.model';
import { HubFrameComponent } from './hub-frame.component';
import type { HubEntry, HubGroup } from './hub.model';

/** What the hubs have in common: whose fleet it is about, and which entries the user is offered. */
@Directive()
export abstract class AbstractHubPage extends AbstractComponent {
  readonly user = inject(UserService);
  readonly flotas = inject(FlotasService);
  @ViewChild(HubFrameComponent) private readonly frame?: HubFrameComponent;
  abstract readonly groups: readonly HubGroup[];
  /** The step that runs: the entry being opened, or the choice of the default fleet. */
  preloading: string | false = false;

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this.preloading = false;
    this.frame?.keys?.release();
  }

  /** A page may take the machine a moment: the pressed entry is seen first. */
  override async navigate(...way: Parameters<AbstractComponent['navigate']>): Promise<boolean> {
    await painted();
    return super.navigate(...way);
  }

  override focusToDo(): boolean {
    return !!this.frame?.keys?.focus();
  }

  /** The entries that the user may open, without empty groups. */
  get offered(): HubEntry[][] {
    const { user } = this;
    return this.groups
      .filter(({ when }) => !when || when(user))
      .map(({ entries }) => entries.filter((entry) => isOffered(entry, user)))
      .filter((entries) => entries.length);
  }

  /** Lets the user choose the fleet that the back office works on; closing the picker leaves none. */
  async selectFlotaPredeterminada(): Promise<Flota | null> {
    this.preloading = 'flotaPredeterminada';
    const flota = await this.flotas.selectFlota({ host: this, ignorePredeterminada: true });
    this.flotas.setFlotaPredeterminada(flota ?? null);
    return this.flotas.flotaPredeterminada;
  }

  abstract open(entry: HubEntry): Promise<unknown>;
}
