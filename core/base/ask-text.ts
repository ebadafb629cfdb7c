import type { AlertInput } from '@ionic/angular';
import type { AbstractBaseClass } from './abstract-base-class';

interface AskTextOptions {
  /** Translation keys. */
  header?: string;
  message: string;
  button?: string;
  /** The field; its name says nothing to anybody. */
  input?: Omit<AlertInput, 'name'>;
  maxlength?: number;
}

/** Asks for one line of text; nothing when the alert closes without one, or without a word in it. */
export async function askText(
  host: AbstractBaseClass,
  { header, message, button = 'buttons.accept', input, maxlength = 100 }: AskTextOptions,
): Promise<string | undefined> {
  let typed: string | undefined;
  const attributes = { maxlength, ...input?.attributes };
  await host.showAlert({
    header,
    message,
    inputs: [{ ...input, name: 'text', attributes }],
    buttons: [
      { text: 'buttons.cancel', role: 'cancel' },
      { text: button, handler: ({ text }: { text: string }) => void (typed = text.trim()) },
    ],
  });
  return typed || undefined;
}
