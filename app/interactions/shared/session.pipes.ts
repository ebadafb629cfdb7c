/*
 * Gives the icon, title, time and colour of a conversation in a list, read from the session and
 * its newest message. Icon, title and colour are read through forgive(), which logs a failure
 * under the name of the pipe and leaves that one value undefined. Colours are returned as names,
 * which the list turns into CSS.
 */
import { inject, Pipe, type PipeTransform } from '@angular/core';
import { humanSpan } from '@core/localization/human-duration';
import { fullName } from '@core/util/text';
import { dayText, secondText } from '@core/util/timestamp';
import { TranslateService } from '@ngx-translate/core';
import {
  type InteractionMessage,
  InteractionProviderType,
  type InteractionSession,
  type InteractionSessionData,
  parseInteractionData,
} from '../interaction.model';
import { isVoiceIpCallEvent } from '../exchange.model';

/** What a list of conversations shows of each. */

/** One row that can't be read must not take the others with it. */
function forgive<T>(name: string, read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    console.error(name, error);
    return undefined;
  }
}

const { WhatsApp, VoiceIp, Telegram } = InteractionProviderType;
const ICONS: Readonly<Record<number, string | undefined>> = {
  [WhatsApp]: 'assets/icon/whatsapp.svg',
  [VoiceIp]: 'assets/icon/call-accepted.svg',
  [Telegram]: 'assets/icon/telegram.svg',
};

@Pipe({ name: 'interactionProviderTypeIcon' })
export class InteractionProviderTypeIconPipe implements PipeTransform {
  transform(session: InteractionSession): string | undefined {
    return forgive('InteractionProviderTypeIconPipe', () => ICONS[session.providerType] ?? 'call');
  }
}

@Pipe({ name: 'interactionSessionTitle' })
export class InteractionSessionTitlePipe implements PipeTransform {
  private readonly translate = inject(TranslateService);

  transform(session: InteractionSession): string | undefined {
    return forgive('InteractionSessionTitlePipe', () => {
      const person = session.user ?? session.persona;
      // An empty name gives way to the telephone. A person with neither gets an empty title and
      // isn't called unknown.
      if (person) return fullName(person) || person.telefono || '';
      if (session.providerType === VoiceIp) {
        const { whoIsCalling, callerNumber } = parseInteractionData<InteractionSessionData>(session.data);
        // A caller whose company is known is shown by its name and not by number; the number
        // serves only where no company was found.
        const known = whoIsCalling?.empresa ? whoIsCalling.empresa.razonSocial : callerNumber;
        if (known) return known;
      }
      return this.translate.instant('common.unknown') as string;
    });
  }
}

/** The hour of today's messages, the age of older ones. */
@Pipe({ name: 'interactionSessionTime' })
export class InteractionSessionTimePipe implements PipeTransform {
  /**
   * A pure pipe runs again only when an argument changes, so the current time is passed in to let
   * ages grow.
   */
  transform(message: InteractionMessage | null | undefined, now: Date): string | undefined {
    // The fraction of a second is cut off, as the text is compared and measured in whole seconds.
    const [moment] = (message?.updated ?? '').split('.');
    if (!moment) return undefined;
    // Both days are compared as text. A message of today at 09:30 shows 09:30, and one of another
    // day goes to humanSpan().
    const isToday = moment.slice(0, 10) === dayText(now);
    return isToday ? moment.slice(11, 16) : humanSpan(moment, secondText(now));
  }
}

const COLORS: Readonly<Record<string, string | undefined>> = {
  ivrApplicationEntered: 'highlighted',
  ivrDigitReceived: 'highlighted',
  agentOfferStarted: 'warning',
  agentConnected: 'danger',
};

/** How a call stands, as a colour of the theme. */
@Pipe({ name: 'interactionStatusColor' })
export class InteractionStatusColorPipe implements PipeTransform {
  transform(session: InteractionSession): string | undefined {
    return forgive('InteractionStatusColorPipe', () => {
      // For a chat this is false, which is no call event, so chats get no colour. A call step
      // outside the table is 'dark'.
      const newest = session.providerType === VoiceIp && session.interactionMessages?.[0]?.data;
      return isVoiceIpCallEvent(newest) ? (COLORS[newest.event.type] ?? 'dark') : undefined;
    });
  }
}
