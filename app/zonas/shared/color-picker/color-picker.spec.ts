/*
 * Checks the conversion of colours by a table, and the picker through its rendered template. A new
 * component is made before each test, and its preview, selection and pinning events are written as
 * text into the shared list `said`, so that a test sees both which came and in what order. `give`
 * sets inputs and renders, while `type` and `press` send the DOM events of a user.
 */
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { ColorPickerComponent } from './color-picker.component';
import { hexToHsl, hslToHex } from './colors';

// The second row rounds 127.5 up to 80 in hex; the last shows that a full turn is hue 0 again.
it.each([
  [0, 100, 50, '#FF0000'],
  [120, 100, 25, '#008000'],
  [240, 100, 90, '#CCCCFF'],
  [360, 100, 50, '#FF0000'],
])('hue %i, saturation %i and lightness %i are %s', (hue, saturation, lightness, color) => {
  expect(hslToHex(hue, saturation, lightness)).toBe(color);
});

describe('ColorPickerComponent', () => {
  let fixture: ComponentFixture<ColorPickerComponent>;
  let picker: ColorPickerComponent;
  const said: string[] = [];
  const give = (inputs: Record<string, unknown>) => {
    for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
    fixture.detectChanges();
  };
  const find = <E extends HTMLElement>(selector: string) =>
    (fixture.nativeElement as HTMLElement).querySelector<E>(selector)!;
  const type = (text: string) => {
    const field = find<HTMLInputElement>('.custom input');
    field.value = text;
    field.dispatchEvent(new Event('input'));
    fixture.detectChanges();
    return field.value;
  };
  const press = (key: string, shiftKey = false) =>
    find('.field').dispatchEvent(new KeyboardEvent('keydown', { key, shiftKey }));

  beforeEach(() => {
    // The list outlives each test, so it is emptied here, or events of the test before would be
    // compared too.
    said.length = 0;
    TestBed.configureTestingModule({ providers: [provideCore()] });
    fixture = TestBed.createComponent(ColorPickerComponent);
    picker = fixture.componentInstance;
    picker.colorPreview.subscribe((color) => said.push(`preview ${color}`));
    picker.colorSelected.subscribe((color) => said.push(`selected ${color}`));
    picker.pinnedChange.subscribe((pinned) => said.push(`pinned ${pinned}`));
    fixture.detectChanges();
  });

  // White is held at lightness 90. The last two rows are no six-digit colours and leave the picker
  // as it started.
  it.each([
    ['#16a085', '16A085', 'soft', 35.7],
    ['#ffffff', 'FFFFFF', 'web', 90],
    ['#b86f52', 'B86F52', 'natural', 52.2],
    ['#FFF', '16A085', 'soft', 30],
    ['red', '16A085', 'soft', 30],
  ])('given %s it shows %s in the palette %s', (color, hex, palette, lightness) => {
    give({ color });
    expect([picker.hexValue, picker.selectedPalette]).toEqual([hex, palette]);
    expect(picker.lightness).toBeCloseTo(lightness, 0);
  });

  it('takes digits as they are typed, and chooses only a whole colour', () => {
    expect(type('z12ab')).toBe('12AB');
    picker.confirmCustomColor();
    expect([picker.validHexValue, said]).toEqual([false, []]);
    // The seventh digit is cut off, which leaves a whole colour for Enter to choose.
    type('12ab3c9');
    find('.custom input').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    expect(said).toEqual(['selected #12AB3C']);
  });

  it('tries colours out by the arrows, up to the edges', () => {
    give({ color: hslToHex(355, 100, 50) });
    press('ArrowRight', true);
    press('ArrowRight');
    press('Enter');
    // 355 + 10 stops at 360, and the second arrow emits the same red again. Enter adds no event.
    expect([picker.hue, said]).toEqual([360, ['preview #FF0000', 'preview #FF0000']]);
    for (let times = 0; times < 10; times++) press('ArrowUp', true);
    expect(picker.lightness).toBe(90);
    // The digits alone give hue 0, which is why the 360 above has to come from the picker's own
    // state.
    expect(hexToHsl(picker.selectedColor).hue).toBe(0);
  });

  it('of zones with several colours marks none', () => {
    give({ color: '#FF0000', indeterminate: true });
    expect([
      find('.marker'),
      find('[aria-pressed=true]'),
      find<HTMLInputElement>('.custom input').value,
    ]).toEqual([null, null, '']);
    // The colour is hidden, not forgotten: confirming still chooses it.
    picker.confirmCustomColor();
    expect(said).toEqual(['selected #FF0000']);
  });

  it('asks to be pinned, and forgets its place when it no longer is', () => {
    find('.pin').click();
    give({ pinned: true });
    find('.pin').click();
    // Set by hand in place of a drag. The click before it only asked, so the offset goes when the
    // input turns false.
    picker.panelOffset = { x: 5, y: 5 };
    give({ pinned: false });
    expect([said, picker.panelOffset]).toEqual([['pinned true', 'pinned false'], { x: 0, y: 0 }]);
  });
});
