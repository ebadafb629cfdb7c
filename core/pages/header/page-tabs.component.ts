import { Component, Input } from '@angular/core';
import { RouterLink, RouterLinkActive } from '@angular/router';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

interface PageTab {
  /** The child route, beside which the others are. */
  route: string;
  /** Translation key. */
  text: string;
  /** A name, or the path of a picture. */
  icon: string;
}

/**
 * The ways between the parts of a page that has child routes; stands in its header, over a `router-outlet`. The way
 * back leads out of the page, not through its parts.
 */
@Component({
  selector: 'page-tabs',
  imports: [IonIcon, RouterLink, RouterLinkActive, TranslatePipe],
  styles: `
    nav {
      background: var(--card);
      border-bottom: 1px solid var(--line);
      display: flex;
      gap: var(--space-1);
      padding-inline: var(--space-3);
    }
    a {
      align-items: center;
      border-bottom: 2px solid transparent;
      color: var(--muted);
      display: flex;
      font-size: var(--text-label);
      font-weight: 600;
      gap: var(--space-2);
      height: var(--bar);
      padding-inline: var(--space-3);
      text-decoration: none;
      text-transform: uppercase;
    }
    a:hover {
      background: var(--hover);
    }
    a.on {
      border-color: var(--accent);
      color: var(--ion-text-color);
    }
    ion-icon {
      font-size: var(--text-large);
    }
  `,
  template: `
    <nav>
      @for (tab of tabs; track tab.route) {
        <a
          replaceUrl
          queryParamsHandling="preserve"
          routerLinkActive="on"
          ariaCurrentWhenActive="page"
          [routerLink]="tab.route"
        >
          <ion-icon aria-hidden="true" [icon]="tab.icon" />
          {{ tab.text | translate }}
        </a>
      }
    </nav>
  `,
})
export class PageTabs {
  @Input({ required: true }) tabs!: readonly PageTab[];
}
