import { AppConfig } from '@core/config/app-config';

/** One of a few fixed choices. The option lists of `core/constants` are such, too. */
export type Choice<Value = unknown> = {
  value: Value;
  /** A name, or the path of a picture. */
  icon?: string;
  disabled?: boolean;
} & (
  | {
      /** Translation key. */
      display: string;
      hint?: string;
    }
  | {
      display?: undefined;
      /** Translation key of what a choice is called that shows its icon alone. */
      hint: string;
    }
);

/** The console's languages, each by its own name. */
export const languageChoices = (): Choice<number>[] =>
  AppConfig.language.available.map(({ idreg, nativeName }) => ({ value: idreg, display: nativeName }));
