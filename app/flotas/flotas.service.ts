import { inject, Injectable, signal } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import type { UserCliente } from '@core/auth/signed-in-user';
import { AppEntityService } from '@core/entity/app-entity.service';
import { EntityModel } from '@core/entity/entity-model';
import { EntityQuery } from '@core/entity/entity-query';
import type { PickRowWishes } from '@core/pages/picker/picker-options';
import { FleetNames } from '@core/pages/list/fleet-names';
import { StoragePlugin } from '@core/plugins/storage.plugin';
import { untilAnswered } from '@core/api/until-answered';
import { firstValueFrom, merge, ReplaySubject, Subject } from 'rxjs';
import { type Flota, LOGO_KEY, parseMapBounds } from './flota.model';
import { flotasSchema } from './flotas.schema';

/** "Taxi 2" stands before "Taxi 10". */
const names = new Intl.Collator(undefined, { numeric: true });

export interface SelectFlotaOptions extends PickRowWishes {
  /** Ask even when there is a default fleet. */
  ignorePredeterminada?: boolean;
  /** The screen that asks; its mark of a pending choice is taken away at the end. */
  host?: { preloading: unknown };
}

/** The fleets that the user may choose among, and the one that many screens follow. */
@Injectable({ providedIn: 'root' })
export class FlotasService extends AppEntityService {
  override readonly schema = flotasSchema;
  private readonly storage = inject(StoragePlugin);

  flotaPredeterminada: Flota | null = null;
  /** Titles and choices show them as soon as they are known. */
  get allFlotas(): Flota[] {
    return this.fleets();
  }
  set allFlotas(fleets: Flota[]) {
    this.fleets.set(fleets);
  }
  private readonly fleets = signal<Flota[]>([]);
  readonly flotasLoadedSubject = new ReplaySubject<Flota[]>(1);
  readonly flotaChangedSubject = new Subject<Flota | null>();

  /** Whose choice `allFlotas` and the default fleet are. */
  private idUser?: number;

  constructor() {
    super();
    inject(FleetNames).nameOf = (idFlota) => this.allFlotas.find(({ idreg }) => idreg === idFlota)?.nombre;
    inject(AuthService).authenticationChanged.subscribe(({ isAuthenticated, user }) => {
      if (!isAuthenticated) return;
      if (user?.idreg !== this.idUser || !this.canChoose) this.forget();
      this.idUser = user?.idreg;
      void this.storeLogoFlota();
      void this.requestFlotas();
    });
    merge(this.created, this.modified, this.deleted).subscribe(() => void this.requestFlotas());
  }

  /** Staff of the platform and its call centers choose among all fleets; the others belong to one. */
  private get canChoose(): boolean {
    return this.user.isSuper || this.user.isCallCenter;
  }

  /** Nobody works on with the fleets of whoever sat here before. */
  private forget() {
    this.setFlotaPredeterminada(null);
    if (!this.allFlotas.length) return;
    this.allFlotas = [];
    this.flotasLoadedSubject.next(this.allFlotas);
  }

  async requestFlotas(): Promise<void> {
    if (!this.canChoose) return;
    const { idUser } = this;
    const query = new EntityQuery(new EntityModel(flotasSchema, this.translate));
    const isWanted = () => idUser === this.idUser;
    const fleets = await untilAnswered(this, () => this.request(query), isWanted);
    // The fleets of before still hold.
    if (!fleets || !isWanted()) return;
    this.allFlotas = fleets
      .map((flota) => ({ ...flota, mapBounds: parseMapBounds(flota.mapBounds) }))
      .sort((a, b) => names.compare(a.nombre, b.nombre));
    this.flotasLoadedSubject.next(this.allFlotas);
    // One that is gone can't go on being the chosen one.
    const chosen = this.flotaPredeterminada;
    if (chosen && !this.allFlotas.some(({ idreg }) => idreg === chosen.idreg))
      this.setFlotaPredeterminada(null);
  }

  /** All that is known of one, which no list says. */
  read(idFlota: number): Promise<Flota> {
    return firstValueFrom(
      this.getRow(new EntityQuery(new EntityModel(flotasSchema, this.translate)), idFlota),
    );
  }

  setFlotaPredeterminada(flota: Flota | null): void {
    if (flota === this.flotaPredeterminada) return;
    this.flotaPredeterminada = flota;
    this.flotaChangedSubject.next(flota);
  }

  /** The choice of before, while another fleet shows because of what is on the screen. */
  private before?: { chosen: Flota | null; shown: Flota | null };

  /**
   * The fleet of what is on the screen is the chosen one for as long as it is there; without one the choice of before
   * holds again, unless somebody has made another meanwhile.
   */
  showFlota(idreg?: number | null): void {
    const { before, flotaPredeterminada } = this;
    const isLent = !!before && before.shown === flotaPredeterminada;
    const chosen = isLent ? before.chosen : flotaPredeterminada;
    this.before = undefined;
    if (idreg) {
      this.setFlotabyIdReg(idreg);
      this.before = { chosen, shown: this.flotaPredeterminada };
    } else if (isLent) this.setFlotabyIdReg(Number(chosen?.idreg));
  }

  /** A key that no fleet of the list has clears the default. */
  setFlotabyIdReg(idreg: number): void {
    this.setFlotaPredeterminada(this.allFlotas.find((flota) => flota.idreg === idreg) ?? null);
  }

  /** The default fleet, or else the one that the user picks; nothing when the picker closes without a choice. */
  async selectFlota(options: SelectFlotaOptions = {}): Promise<Flota | undefined> {
    const { ignorePredeterminada, host, ...picker } = options;
    if (this.flotaPredeterminada && !ignorePredeterminada) return this.flotaPredeterminada;
    try {
      return await this.pickRow<Flota>({ route: 'flotas', ...picker, canCreate: false });
    } catch (error) {
      void this.showError({ error });
      return undefined;
    } finally {
      if (host) host.preloading = false;
    }
  }

  /** Clients see the pictures of the fleet behind their referral code, also before they sign in again. */
  async storeLogoFlota(): Promise<void> {
    if (!this.user.isCliente) return;
    const logo = logoOf(this.user.user?.clientes ?? []);
    if (logo) await this.storage.set(LOGO_KEY, logo);
    else await this.storage.remove(LOGO_KEY);
  }

  /** Address prefix of the own pictures of the client's fleet. */
  async logoPrefix(): Promise<string> {
    return (await this.storage.get<string>(LOGO_KEY)) ?? '';
  }
}

function logoOf(clientes: UserCliente[]): string | undefined {
  const links = clientes.flatMap(({ referido }) => referido?.referidosFlotas ?? []);
  return links.map(({ flota }) => flota?.['logo'] as string | undefined).find((logo) => !!logo);
}
