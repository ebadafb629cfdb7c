import { isAuthFailureEvent, isChatProviderSnapshot, isCloseEventData } from './chat-provider.model';
import { isChatInteractionMessageData } from './interaction.model';
import {
  isVoiceIpCallEvent,
  isVoiceIpFrontendCallEvent,
  isVoiceIpProviderStatusEvent,
  isVoiceIpResourceChangedEvent,
} from './exchange.model';
import { isChatProviderEvent } from './spare';

const seen = { gatewayKey: 'g1', serverId: 's1', observedAt: 1 };
const call = { ...seen, event: { callId: 'c1', type: 'callQueued' } };
const close = { reason: 'gone', code: 3, data: {} };

describe('what comes from outside', () => {
  it.each<[boolean, (value: unknown) => boolean, unknown]>([
    [true, isChatInteractionMessageData, { schemaVersion: 1, providerType: 2 }],
    [false, isChatInteractionMessageData, null],
    [false, isChatInteractionMessageData, { schemaVersion: '1', providerType: 1 }],
    [false, isChatInteractionMessageData, { schemaVersion: 1, providerType: 3 }],
    [false, isChatProviderEvent, 'Ready'],
    [false, isChatProviderSnapshot, { status: 'ready', aiEnabled: true }],
    [false, isAuthFailureEvent, close],
    [true, isCloseEventData, close],
    [true, isVoiceIpCallEvent, call],
    [false, isVoiceIpCallEvent, { ...call, observedAt: '1' }],
    [false, isVoiceIpCallEvent, { ...call, observedAt: Infinity }],
    [false, isVoiceIpCallEvent, { ...call, serverId: '' }],
    [false, isVoiceIpCallEvent, { ...call, event: { callId: '', type: 'callQueued' } }],
    [false, isVoiceIpCallEvent, { ...call, event: { callId: 'c1', type: 'toString' } }],
    [false, isVoiceIpFrontendCallEvent, call],
    [true, isVoiceIpProviderStatusEvent, { ...seen, status: 'ready' }],
    [false, isVoiceIpProviderStatusEvent, { ...seen, status: 'connected' }],
    [false, isVoiceIpResourceChangedEvent, { ...seen, change: { type: 'queueMemberMetricsChanged' } }],
  ])('is %s for %o', (expected, check, value) => expect(check(value)).toBe(expected));
});
