/*
 * These cases check section, message, highlight and icon widgets together by rendering them in one
 * host template whose bindings read the host's fields. A case calls `create` to render with chosen
 * field values, reads the result through `find`, and uses `set` to change fields and render again.
 * Screen width comes from a fake media query that the whole suite shares, so its state carries
 * over from one case to the next. Expectations are made on the DOM, on class names, attributes and
 * text, not on the widgets' own fields.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { ErrorMessageComponent } from './error-message.component';
import { ExpandedDirective } from './expanded.directive';
import { RowIcon } from './row-icon.directive';
import { TextColorizedComponent } from './text-colorized.component';

@Component({
  imports: [ErrorMessageComponent, ExpandedDirective, RowIcon, TextColorizedComponent],
  template: `
    <div class="fixed" [expanded]="open" [expandedHeight]="height"></div>
    <div class="narrow" [expandedSm]="open"></div>
    <input /><error-message text="generic.email_invalid" [expanded]="open" />
    <text-colorized [disabled]="disabled" [match]="match" [value]="value" />
    <i [rowIcon]="icon" [label]="label"></i>
  `,
})
class Host {
  open: unknown = true;
  height: number | string | null | undefined = 0;
  value: unknown = 'Camión rápido';
  match = 'camion';
  disabled = false;
  icon? = 'lock-closed';
  label?: string;
}

describe('widgets', () => {
  const query = Object.assign(new EventTarget(), { matches: false });
  // The property is set before the event goes out, and the event carries the same value, so a
  // listener gets one answer whichever of the two it reads.
  const wide = (matches: boolean) => {
    query.matches = matches;
    query.dispatchEvent(Object.assign(new Event('change'), { matches }));
  };
  // The fields are assigned before the first `detectChanges`, so the widgets get these inputs at
  // their first rendering and not as a later change.
  const create = (inputs: Partial<Host> = {}) => {
    const fixture = TestBed.createComponent(Host);
    Object.assign(fixture.componentInstance, inputs);
    fixture.detectChanges();
    const root = fixture.nativeElement as HTMLElement;
    return {
      find: (selector: string) => root.querySelector<HTMLElement>(selector)!,
      set: (changes: Partial<Host>) => {
        Object.assign(fixture.componentInstance, changes);
        // Plain assignments to the fields notify nobody; the view is marked so that the check that
        // follows looks at it.
        fixture.changeDetectorRef.markForCheck();
        fixture.detectChanges();
      },
    };
  };

  // Every media query gets this same object as its answer, so a case that calls `wide(true)` must
  // go back to `wide(false)` for those after it.
  beforeAll(() => vi.stubGlobal('matchMedia', () => query));
  afterAll(() => vi.unstubAllGlobals());
  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
  });

  // Open and height are separate: null gives neither state class, while an empty string counts as
  // closed. The height class comes with an open section only: 250 gives `expanded-300` when open
  // and nothing when closed. 5000 ends at `expanded-1000`, and 0 adds no class.
  it.each([
    [true, 0, 'fixed expanded'],
    [false, 0, 'fixed collapsed'],
    ['', 250, 'fixed collapsed'],
    [null, 250, 'fixed'],
    [true, 250, 'fixed expanded expanded-300'],
    [1, 5000, 'fixed expanded expanded-1000'],
    [true, 'unset', 'fixed expanded expanded-unset'],
  ])('a section with %j and the height %j is "%s"', (open, height, classes) => {
    expect(create({ open, height }).find('.fixed').className).toBe(classes);
  });

  it('a new height takes the place of the former one', () => {
    const { find, set } = create({ height: 250 });
    set({ height: 700 });
    // The whole class list is compared, so an `expanded-300` left over from the height 250 would
    // fail here.
    expect(find('.fixed').className).toBe('fixed expanded expanded-700');
  });

  it('above its width a section is always open', () => {
    const { find } = create({ open: false });
    expect(find('.narrow').className).toBe('narrow collapsed');
    wide(true);
    expect(find('.narrow').className).toBe('narrow');
    wide(false);
    expect(find('.narrow').className).toBe('narrow collapsed');
  });

  it('a message belongs to the field before it while it shows', async () => {
    const { find, set } = create();
    // The link between field and message is read one microtask after the rendering, here and again
    // after closing.
    await Promise.resolve();
    const field = find('input');
    expect(document.getElementById(field.getAttribute('aria-describedby')!)).toBe(find('error-message'));
    expect(find('error-message').textContent?.trim()).toBe('generic.email_invalid');
    set({ open: false });
    await Promise.resolve();
    expect(field.hasAttribute('aria-describedby')).toBe(false);
    expect(find('error-message').textContent?.trim()).toBe('');
  });

  it('found words stand out, and markup stays text', () => {
    const { find, set } = create();
    const text = () => find('text-colorized').innerHTML;
    // The search "camion" finds "Camión" regardless of case and accent, and the span keeps the
    // spelling of the value.
    expect(text()).toBe('<span class="filtered filtered-word-1">Camión</span> rápido');
    // The match lies inside the tag, so the value is cut into pieces around "img"; no piece may be
    // parsed as HTML.
    set({ value: '<img src=x>', match: 'img' });
    expect(find('text-colorized').querySelector('img')).toBeNull();
    set({ disabled: true, value: 7 });
    expect(text()).toBe('7');
    set({ disabled: false, match: '7' });
    expect(text()).toBe('<span class="filtered filtered-word-1">7</span>');
  });

  it('an icon is silent, or says its name to the pointer and to a screen reader', () => {
    const { find, set } = create();
    const icon = find('i');
    const said = () => ['role', 'aria-label', 'title', 'aria-hidden'].map((name) => icon.getAttribute(name));
    expect(icon.style.getPropertyValue('--picture')).toBe('url("svg/lock-closed.svg")');
    expect(said()).toEqual([null, null, null, 'true']);
    set({ icon: 'assets/icon/abonado.svg', label: 'Abonado' });
    expect(icon.style.getPropertyValue('--picture')).toBe('url("assets/icon/abonado.svg")');
    expect(said()).toEqual(['img', 'Abonado', 'Abonado', null]);
    // An empty label counts as none: role, label and title are removed again and `aria-hidden`
    // returns. Without an icon the property holds a gradient, hence no `url`.
    set({ icon: undefined, label: '' });
    expect(icon.style.getPropertyValue('--picture')).not.toContain('url');
    expect(said()).toEqual([null, null, null, 'true']);
  });
});
