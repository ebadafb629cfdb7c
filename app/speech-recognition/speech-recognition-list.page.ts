/*
 * Shows the user which phrases are understood, each command with its description and wordings. The
 * page keeps no state: the service supplies the commands, already limited to those the user may
 * use. A double click on the header starts listening.
 */
import { Component, inject } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { SpeechRecognitionService } from './speech-recognition.service';

/** What one can say. */
@Component({
  selector: 'app-speech-recognition-list',
  imports: [IonContent, PageHeader, RowIcon, TranslatePipe],
  styles: `
    p {
      color: var(--muted);
      margin: 0;
      padding: var(--space-3) var(--space-4);
    }
    ul {
      list-style: none;
      margin: 0;
      padding: 0;
    }
    li {
      align-items: center;
      border-top: 1px solid var(--line);
      display: flex;
      gap: var(--space-3);
      min-height: max(var(--row), 40px);
      padding: var(--space-2) var(--space-4);
    }
    small {
      color: var(--muted);
      display: block;
    }
  `,
  template: `
    <page-header
      [page]="this"
      [title]="'menu.speechRecognition' | translate"
      (dblclick)="service.activateVoice()"
    />
    <ion-content>
      <p>{{ 'speechRecognition.speechRecognitionText' | translate }}</p>
      <ul>
        @for (command of service.speechRecognitions; track command) {
          <li>
            <i rowIcon="mic-outline"></i>
            <span>
              {{ command.description | translate }}
              <small>{{ command.wordPhraseControl?.join(', ') }}</small>
            </span>
          </li>
        }
      </ul>
    </ion-content>
  `,
})
export class SpeechRecognitionListPage extends AbstractComponent {
  /**
   * Public because the template reads from it. The getter filters anew whenever the view is
   * checked, so settings that arrive later, or a changed permission, appear without a copy here.
   * Filtering keeps the same command objects, which lets the list track them by identity.
   */
  readonly service = inject(SpeechRecognitionService);
}
