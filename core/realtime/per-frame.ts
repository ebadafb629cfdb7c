import { Observable } from 'rxjs';

/** About one frame of the screen. */
const FRAME_MS = 16;

/** Events may come by the thousand a second: those of one frame are handed on together. */
export class PerFrame<Event> {
  private waiting: Event[] = [];
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly publish: (events: Event[]) => void) {}

  take(event: Event): void {
    this.waiting.push(event);
    this.timer ??= setTimeout(() => {
      const events = this.waiting;
      this.forget();
      this.publish(events);
    }, FRAME_MS);
  }

  forget(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.waiting = [];
  }
}

/** The events of each frame, those about one thing as one: the newest, unless `merge` says otherwise. */
export function perFrame<Event>(
  events: Observable<Event>,
  keyOf: (event: Event) => unknown,
  merge = (_before: Event, event: Event) => event,
): Observable<Event[]> {
  return new Observable((subscriber) => {
    const frame = new PerFrame<Event>((all) => {
      const known = new Map<unknown, Event>();
      for (const event of all) {
        const key = keyOf(event);
        const before = known.get(key);
        known.set(key, before ? merge(before, event) : event);
      }
      subscriber.next([...known.values()]);
    });
    subscriber.add(events.subscribe((event) => frame.take(event)));
    subscriber.add(() => frame.forget());
  });
}
