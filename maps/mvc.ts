/** Events and followed properties: what every object of the library is made of. */

type Handler = (...args: never[]) => void;

/**
 * Each listener is its own key in the set, so one handler added twice is called twice and is
 * removed one listener at a time.
 */
class Listener implements google.maps.MapsEventListener {
  constructor(
    readonly instance: object,
    readonly name: string,
    readonly handler: Handler,
  ) {}

  /**
   * Removing twice does no harm: once the instance, the name or the listener is gone, the lookup
   * ends without effect.
   */
  remove(): void {
    listeners.get(this.instance)?.get(this.name)?.delete(this);
  }
}

/**
 * Listeners refer back to their instance, but values of a WeakMap do not keep their key alive, so
 * the whole entry goes when nothing else holds the instance.
 */
const listeners = new WeakMap<object, Map<string, Set<Listener>>>();

const heard = (instance: object, name: string) => listeners.get(instance)?.get(name);

/**
 * A set stays behind when its last listener is removed, so its size decides and not its presence.
 */
export const isHeard = (instance: object, name: string): boolean => !!heard(instance, name)?.size;

export const event = {
  addListener(instance: object, name: string, handler: Handler): Listener {
    const listener = new Listener(instance, name, handler);
    const named = listeners.get(instance) ?? new Map<string, Set<Listener>>();
    // A set keeps the order of insertion, and that is the order in which trigger calls the
    // handlers.
    listeners.set(instance, named.set(name, (named.get(name) ?? new Set()).add(listener)));
    return listener;
  },
  addListenerOnce(instance: object, name: string, handler: Handler): Listener {
    // The listener goes before its handler runs, so a handler that triggers the same event again
    // is not called a second time.
    const listener = event.addListener(instance, name, (...args: never[]) => {
      listener.remove();
      handler(...args);
    });
    return listener;
  },
  clearInstanceListeners(instance: object): void {
    listeners.delete(instance);
  },
  clearListeners(instance: object, name: string): void {
    listeners.get(instance)?.delete(name);
  },
  removeListener(listener: google.maps.MapsEventListener | null | undefined): void {
    listener?.remove();
  },
  trigger(instance: object, name: string, ...args: unknown[]): void {
    // The round runs over a copy: a listener added meanwhile waits for the next trigger, and one
    // removed meanwhile is still called in this one.
    for (const listener of [...(heard(instance, name) ?? [])]) {
      try {
        listener.handler.apply(instance, args as never[]);
      } catch (error) {
        // One listener's fault is not the next one's.
        reportError(error);
      }
    }
  },
};

interface Binding {
  target: MVCObject;
  key: string;
  listener: google.maps.MapsEventListener;
}

export class MVCObject implements google.maps.MVCObject {
  private readonly values = new Map<string, unknown>();
  private readonly bindings = new Map<string, Binding>();

  addListener(name: string, handler: Handler): google.maps.MapsEventListener {
    return event.addListener(this, name, handler);
  }

  get(key: string): unknown {
    const binding = this.bindings.get(key);
    // The target may be bound in turn, so the call follows the chain to the object that holds the
    // value itself.
    return binding ? binding.target.get(binding.key) : this.values.get(key);
  }

  set(key: string, value: unknown): void {
    const binding = this.bindings.get(key);
    // Nothing is notified here: the target's own notify fires its event, and the listener from
    // bindTo brings that back to this object.
    if (binding) return binding.target.set(binding.key, value);
    // Old and new value are not compared, so setting an equal value notifies as well.
    this.values.set(key, value);
    this.notify(key);
  }

  setValues(values?: object | null): void {
    // Each key goes through set, so overrides of set see it. Keys are set one by one, and a
    // listener to the first does not yet see the later ones.
    for (const [key, value] of Object.entries(values ?? {})) this.set(key, value);
  }

  notify(key: string): void {
    this.changed(key);
    // Event names are in lower case: a change of "zIndex" is heard as "zindex_changed".
    event.trigger(this, `${key.toLowerCase()}_changed`);
  }

  /** For the library's own objects, before anybody else hears of it. */
  protected changed(_key: string): void {}

  bindTo(key: string, target: google.maps.MVCObject, targetKey?: string | null, noNotify?: boolean): void {
    // A key has one binding at most; without this the listener on the former target would go on
    // notifying.
    this.unbind(key);
    const source = targetKey ?? key;
    const listener = event.addListener(target, `${source.toLowerCase()}_changed`, () => this.notify(key));
    this.bindings.set(key, { target: target as MVCObject, key: source, listener });
    if (!noNotify) this.notify(key);
  }

  unbind(key: string): void {
    const binding = this.bindings.get(key);
    if (!binding) return;
    binding.listener.remove();
    this.bindings.delete(key);
    // The last value seen through the binding becomes the object's own. Reads give the same as
    // before, so there is no notification.
    this.values.set(key, binding.target.get(binding.key));
  }

  unbindAll(): void {
    for (const key of [...this.bindings.keys()]) this.unbind(key);
  }
}

/**
 * Changes through these methods fire an event after the array has changed. The list given to the
 * constructor is held, not copied, and getArray hands out that same list; changes made directly to
 * it fire nothing.
 */
export class MVCArray<T = unknown> extends MVCObject implements google.maps.MVCArray<T> {
  constructor(private readonly elements: T[] = []) {
    super();
  }

  clear(): void {
    // Taking elements from the end gives each its own event with an index that was valid: three
    // elements report 2, 1 and 0.
    while (this.elements.length) this.pop();
  }
  forEach(callback: (element: T, index: number) => void): void {
    this.elements.forEach((element, index) => callback(element, index));
  }
  getArray(): T[] {
    return this.elements;
  }
  getAt(index: number): T {
    return this.elements[index];
  }
  getLength(): number {
    return this.elements.length;
  }
  insertAt(index: number, element: T): void {
    this.elements.splice(index, 0, element);
    event.trigger(this, 'insert_at', index);
  }
  pop(): T {
    return this.removeAt(this.elements.length - 1);
  }
  push(element: T): number {
    this.insertAt(this.elements.length, element);
    return this.elements.length;
  }
  removeAt(index: number): T {
    const [removed] = this.elements.splice(index, 1);
    event.trigger(this, 'remove_at', index, removed);
    return removed;
  }
  setAt(index: number, element: T): void {
    const before = this.elements[index];
    this.elements[index] = element;
    // The former element can no longer be read from the array, so the event carries it.
    event.trigger(this, 'set_at', index, before);
  }
}

const capitalized = (name: string) => name.charAt(0).toUpperCase() + name.slice(1);

/** The base of a class that has `getTitle` and `setTitle` for its property "title", and so on. */
export function withProperties<Type>(...names: string[]): new () => MVCObject & Type {
  // Each call makes a new class, so the accessors of one base do not appear on another.
  class WithProperties extends MVCObject {}
  // Every round defines setOptions again. It has to be configurable, or the second name would
  // throw.
  for (const name of names) {
    Object.defineProperties(WithProperties.prototype, {
      [`get${capitalized(name)}`]: {
        value(this: MVCObject) {
          return this.get(name);
        },
      },
      [`set${capitalized(name)}`]: {
        value(this: MVCObject, value: unknown) {
          this.set(name, value);
        },
      },
      setOptions: {
        configurable: true,
        value(this: MVCObject, options?: object | null) {
          this.setValues(options);
        },
      },
    });
  }
  return WithProperties as unknown as new () => MVCObject & Type;
}
