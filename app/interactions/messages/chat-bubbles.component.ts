/*
 * Draws a conversation as a log of bubbles. For each message the template first asks whether a day
 * begins there, then lets the pipes give classes, text, time and delivery mark. Some pipes also
 * take the whole list and the index, because a sender's icon and title appear only where a run of
 * messages begins. The component keeps no state of its own beyond its inputs and a few constants.
 */
import { ChangeDetectionStrategy, Component, Input, ViewEncapsulation } from '@angular/core';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { iconFile } from '@core/util/icon-file';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import {
  type InteractionMessage,
  InteractionMessageDeliveryStatus,
  InteractionMessageKind,
  type InteractionProviderType,
} from '../interaction.model';
import {
  InteractionMessageBodyPipe,
  InteractionMessageCssPipe,
  InteractionMessageDeliveryPipe,
  InteractionMessageIconPipe,
  InteractionMessageKindPipe,
  InteractionMessageTimePipe,
  InteractionMessageTitlePipe,
} from '../shared/message.pipes';

const { Text, Event } = InteractionMessageKind;
/**
 * Kinds that are missing here get the general attachment icon from iconOf.
 */
const ICONS: Readonly<Record<number, string | undefined>> = {
  [InteractionMessageKind.Media]: 'image-outline',
  [InteractionMessageKind.Location]: 'location-outline',
  [InteractionMessageKind.Voice]: 'mic-outline',
  [InteractionMessageKind.Document]: 'document-outline',
};

/** Pictures that stand inside texts, by the names that the texts have for them. */
const SAID = {
  keypad: 'keypad-outline',
  bell: 'notifications-outline',
  accepted: 'assets/icon/call-accepted.svg',
  missed: 'assets/icon/call-missed.svg',
};
/**
 * Each entry becomes a custom property, such as --said-bell with its url. Properties set on the
 * host are inherited by the markup put in through innerHTML, where a directive like rowIcon would
 * not run.
 */
const SAID_ICONS = Object.entries(SAID).map(([name, icon]) => `--said-${name}:url("${iconFile(icon)}")`);

/** The messages of a conversation, the newest last. Checked only when there are others. */
@Component({
  selector: 'chat-bubbles',
  imports: [
    InteractionMessageBodyPipe,
    InteractionMessageCssPipe,
    InteractionMessageDeliveryPipe,
    InteractionMessageIconPipe,
    InteractionMessageKindPipe,
    InteractionMessageTimePipe,
    InteractionMessageTitlePipe,
    LocalizePipe,
    RowIcon,
    TranslatePipe,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  encapsulation: ViewEncapsulation.None,
  styleUrl: './chat-bubbles.component.css',
  host: { role: 'log', '[style]': 'icons' },
  template: `
    @for (message of messages; track message.idreg; let index = $index) {
      @if (dayOf(index); as day) {
        <p class="msg-day">{{ day | localize: 'll' }}</p>
      }
      @let css = message | interactionMessageCss: messages : index;
      <div class="msg" [class]="css">
        @if (css['changed']) {
          <i class="msg-who" [rowIcon]="message | interactionMessageIcon"></i>
        }
        <div class="msg-bubble">
          @if (css['changed']) {
            <b class="msg-title">{{ message | interactionMessageTitle }}</b>
          }
          @if (!(message | interactionMessageKind: 'text') && message.kind !== EVENT) {
            <span class="msg-kind">
              <i [rowIcon]="iconOf(message)"></i>
              {{ 'interaction.messageKind.' + nameOf(message) | translate }}
            </span>
          }
          @if (message.body) {
            <span
              class="msg-text"
              [innerHTML]="message | interactionMessageBody: providerType : messages : index"
            ></span>
          }
          <span class="msg-meta">
            @if (message.deliveryStatus === FAILED) {
              <span class="msg-refused">{{ 'interactionMessages.refused' | translate }}</span>
            }
            {{ message | interactionMessageTime }}
            @if (message | interactionMessageDelivery; as delivery) {
              <i [class]="delivery.cssClass" [rowIcon]="delivery.icon" [label]="delivery.label"></i>
            }
          </span>
        </div>
      </div>
    }
    <ng-content />
  `,
})
export class ChatBubbles {
  /**
   * The order matters: days and runs of a sender are found by comparing neighbours. With OnPush, a
   * change made inside the same array does not by itself cause a check, so a new array has to be
   * given.
   */
  @Input({ required: true }) messages!: readonly InteractionMessage[];
  @Input() providerType?: InteractionProviderType;

  readonly icons = SAID_ICONS.join(';');
  /**
   * Templates reach only members of the component, so the enum values they compare with are
   * repeated as fields.
   */
  readonly EVENT = Event;
  readonly FAILED = InteractionMessageDeliveryStatus.Failed;

  /** The day that begins with a message, in a conversation of several. */
  dayOf(index: number): string | undefined {
    // A negative index counts from the end, so -1 means the last message.
    const dayAt = (at: number) => this.messages.at(at)?.updated?.slice(0, 10);
    const day = dayAt(index);
    // The first message is compared with the last. If all are of Monday, the first gets no
    // heading. With Monday, Monday, Tuesday, the first and the third get one. A single message is
    // compared with itself and gets none.
    return day === dayAt(index ? index - 1 : -1) ? undefined : day;
  }
  iconOf({ kind }: InteractionMessage): string {
    return ICONS[kind] ?? 'attach-outline';
  }
  /**
   * Reads the enum backwards, from number to name, and takes an unknown kind for text. The
   * lower-case name completes a translation key, so renaming a member of the enum changes the key.
   */
  nameOf({ kind }: InteractionMessage): string {
    return (InteractionMessageKind[kind] ?? InteractionMessageKind[Text]).toLowerCase();
  }
}
