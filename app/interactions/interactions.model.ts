/** All of the conversations' records, payloads and their checks, for whoever stands on them. */
export * from './chat-provider.model';
export * from './interaction.model';
export * from './voice-ip.model';
export * from './reglas/voice-names';
export * from './reglas/voice-snapshot';
