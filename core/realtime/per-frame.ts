import { Observable } from 'rxjs';

/** About one frame of the screen. */
const WINDOW = 16;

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
    }, WINDOW);
  }

  forget(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.waiting = [];
  }
}

/** The events of each frame, of those about one thing only the newest. */
export function perFrame<Event>(
  events: Observable<Event>,
  keyOf: (event: Event) => unknown,
): Observable<Event[]> {
  return new Observable((subscriber) => {
    const frame = new PerFrame<Event>((all) =>
      subscriber.next([...new Map(all.map((event) => [keyOf(event), event])).values()]),
    );
    subscriber.add(events.subscribe((event) => frame.take(event)));
    subscriber.add(() => frame.forget());
  });
}
