/*
 * Passes the partial results that the native plugin reports on to a subject, beside the operations
 * that wrapperOf builds from the platform table.
 */
import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { nativePlugin } from './native-host';
import { wrapperOf } from './platform-wrapper';

/** Phrases heard by a phone; elsewhere nothing ever listens. */
@Injectable({ providedIn: 'root' })
export class SpeechRecognitionPlugin extends wrapperOf('SpeechRecognitionPlugin') {
  /**
   * A plain Subject replays nothing, so a late subscriber misses earlier results.
   */
  readonly partialResultsSubject = new Subject<unknown>();

  constructor() {
    super();
    nativePlugin<{ addListener(event: string, handler: (result: unknown) => void): void }>(
      'SpeechRecognition',
    )?.addListener?.('partialResults', (result) => this.partialResultsSubject.next(result));
  }
}
