import { Component } from '@angular/core';
import { WalkieTalkieButtonComponent } from '@app/walkie-talkie/shared/walkie-talkie-button.component';
import { ToggleIncomingCallsButtonComponent } from './toggle-incoming-calls-button.component';

/** What the screens of the day's work have in their header for speaking with others. */
@Component({
  selector: 'talk-buttons',
  imports: [ToggleIncomingCallsButtonComponent, WalkieTalkieButtonComponent],
  host: { style: 'display: flex' },
  template: '<toggle-incoming-calls-button /><walkie-talkie-button />',
})
export class TalkButtons {}
