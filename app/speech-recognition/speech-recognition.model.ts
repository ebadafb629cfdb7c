import type { NavigationExtras } from '@angular/router';

/** What users may say, and where it leads. */
export interface SpeechRecognitionCommand {
  /** In lower case. */
  wordPhraseControl?: string[];
  /** Translation key. */
  description: string;
  /** Without one, everybody may. */
  permission?: string;
  action: string | { navigate: string | unknown[]; extras?: NavigationExtras };
}

export interface SpeechRecognitionSettings {
  recognitions?: SpeechRecognitionCommand[];
}

export interface ListeningOptions {
  /** False for dictation: the phrase itself is the answer. */
  matchVoiceCommand?: boolean;
  /** Translation key of what the user is asked. */
  textInformation?: string;
}

/** The first command that one of the phrases means. */
export function commandOf(
  commands: readonly SpeechRecognitionCommand[] = [],
  phrases: readonly string[],
): SpeechRecognitionCommand | undefined {
  const heard = phrases.map((phrase) => phrase.toLowerCase());
  return commands.find(({ wordPhraseControl = [] }) =>
    wordPhraseControl.some((text) => heard.includes(text)),
  );
}
