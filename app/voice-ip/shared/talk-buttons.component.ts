import { Component } from '@angular/core';
import { ToggleIncomingCallsButtonComponent } from './toggle-incoming-calls-button.component';

/** What the screens of the day's work have in their header for speaking with others. */
@Component({
  selector: 'talk-buttons',
  imports: [ToggleIncomingCallsButtonComponent],
  host: { style: 'display: flex' },
  template: '<toggle-incoming-calls-button />',
})
export class TalkButtons {}
