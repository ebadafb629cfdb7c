/*
 * Shows one flight, identified by the route's parameters. Each change of parameters starts a load,
 * which prefers the answer that `InfoVuelosService` left in `preloadedRow` and asks the back-end
 * otherwise. Either way the raw answer goes through `flightView` before the template sees it.
 */
import { Component, inject } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { PageHeader } from '@core/pages/header/page-header.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { InfoVuelosService } from './info-vuelos.service';
import { type FlightStats, type FlightView, flightView } from './vuelo.model';

/** How one flight is: from where, to where, when, and how late. */
@Component({
  selector: 'app-info-vuelos',
  imports: [IonContent, LocalizePipe, PageHeader, RowIcon, TranslatePipe],
  templateUrl: './info-vuelos.page.html',
  styleUrl: './info-vuelos.page.css',
})
export class InfoVuelosPage extends AbstractComponent {
  private readonly service = inject(InfoVuelosService);

  loading = false;
  vuelo?: FlightView;

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.route.params, (params) => void this.load(params));
  }

  private async load({ direccion, vuelo, fecha }: Record<string, string>): Promise<void> {
    const preloadedRow = this.takeFrom(this.service, 'preloadedRow');
    // `showInfo` has already fetched this flight before opening the page, so a second request is
    // spared; a page reached by its address alone has to ask.
    if (preloadedRow) return this.show(preloadedRow);
    this.loading = true;
    const found = await this.service.request(direccion, vuelo, fecha);
    this.loading = false;
    // When nothing was found the service has already told the user, so `vuelo` just stays as it
    // was.
    if (found) this.show(found);
  }

  private show(found: FlightStats): void {
    this.vuelo = flightView(found);
  }
}
