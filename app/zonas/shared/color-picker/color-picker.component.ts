/*
 * Holds one colour as six hex digits and as a hue with a lightness. The `color` input sets both
 * and looks for a palette that has it. The pointer and the arrows both end in `preview`, which
 * rewrites both forms and emits `colorPreview`; typing changes the digits alone. `colorSelected`
 * comes from a preset or from confirming a whole typed colour. Pinning is only asked for, and
 * holds once the `pinned` input says so; then a drag gives offsets through `positionChange`.
 */
import { Component, ElementRef, EventEmitter, inject, Input, Output } from '@angular/core';
import { within } from '@core/util/number';
import { type Offset, PanelDrag } from '@core/widgets/panel-drag';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { DEFAULT_ZONE_COLOR } from '../zone-colors';
import { hexToHsl, hslToHex, normalizeColor, type Palette, PALETTES } from './colors';

/** Between white and black there is nothing to see. */
const [DARKEST, LIGHTEST] = [20, 90];
const RANGE = LIGHTEST - DARKEST;
/** Degrees and percent that an arrow goes, and with Shift. */
const HUE_STEPS = [2, 10];
const LIGHT_STEPS = [1, 5];

/**
 * Signs only, multiplied by the step sizes. A key that is not listed gives undefined and keeps its
 * usual effect.
 */
const ARROWS: Record<string, readonly [hue: number, lightness: number] | undefined> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
};

/**
 * Chooses the colour of zones, in a popover: one of a palette, any of full saturation, or one that is typed. What is
 * tried out is a preview; `colorSelected` is the choice. Whoever shows the picker pins it and moves it.
 */
@Component({
  selector: 'app-color-picker',
  imports: [IonButton, RowIcon, TranslatePipe],
  templateUrl: './color-picker.component.html',
  styleUrl: './color-picker.component.css',
})
export class ColorPickerComponent {
  /** Without "#". */
  hexValue = DEFAULT_ZONE_COLOR.slice(1);
  hue = 168;
  lightness = 30;
  selectedPalette: Palette = 'soft';
  webPresetColors = PALETTES.web;
  /**
   * True from the press to its release or cancelling; moves of a pointer that is not pressed
   * change nothing.
   */
  selectingGradientColor = false;
  panelOffset: Offset = { x: 0, y: 0 };

  /**
   * A value that is no six-digit colour leaves the last one standing. White has lightness 100:
   * `hexValue` stays FFFFFF while `lightness` is held at 90, so that the marker stays on the
   * field.
   */
  @Input() set color(value: string | null | undefined) {
    const color = normalizeColor(value);
    if (!color) return;
    this.hexValue = color.slice(1);
    const { hue, lightness } = hexToHsl(color);
    this.hue = hue;
    this.lightness = within(lightness, DARKEST, LIGHTEST);
    this.selectPaletteContaining(color);
  }
  /** The zones have several colours. */
  @Input() indeterminate = false;
  /** The picker stays open, and is moved by its header. */
  @Input() set pinned(pinned: boolean) {
    this.isPinned = pinned;
    if (pinned) return;
    // The drag is cancelled before the offset is cleared, so that no later move puts the old place
    // back.
    this.drag.cancel();
    this.panelOffset = { x: 0, y: 0 };
  }
  get pinned(): boolean {
    return this.isPinned;
  }
  /** In place of the colours of the web. */
  @Input() set presetColors(colors: readonly string[] | null | undefined) {
    // An empty list counts as none. The search is repeated because `color` may have been set
    // before the list that contains it.
    this.webPresetColors = colors?.length ? colors : PALETTES.web;
    this.selectPaletteContaining(this.selectedColor);
  }

  @Output() readonly colorPreview = new EventEmitter<string>();
  @Output() readonly colorSelected = new EventEmitter<string>();
  @Output() readonly pinnedChange = new EventEmitter<boolean>();
  @Output() readonly positionChange = new EventEmitter<Offset>();

  readonly palettes: readonly { value: Palette; text: string }[] = [
    { value: 'soft', text: 'Suau' },
    { value: 'natural', text: 'Natural' },
    { value: 'web', text: 'Web' },
  ];
  private isPinned = false;
  private readonly drag = new PanelDrag();
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  get selectedColor(): string {
    return `#${this.hexValue}`;
  }
  get validHexValue(): boolean {
    return /^[\dA-F]{6}$/.test(this.hexValue);
  }

  // Palettes

  colorsOf(palette: Palette): readonly string[] {
    return palette === 'web' ? this.webPresetColors : PALETTES[palette];
  }
  /**
   * Expects `color` as `normalizeColor` writes it; a colour in two palettes belongs to the first
   * in the order of `palettes`.
   */
  paletteContaining(color: string): Palette | undefined {
    const isIt = (other: string) => normalizeColor(other) === color;
    return this.palettes.find(({ value }) => this.colorsOf(value).some(isIt))?.value;
  }
  private selectPaletteContaining(color: string): void {
    this.selectedPalette = this.paletteContaining(color) ?? this.selectedPalette;
  }
  isSelected(color: string): boolean {
    return !this.indeterminate && normalizeColor(color) === this.selectedColor;
  }
  /** The choice comes back as `color`. */
  selectPreset(preset: string): void {
    const color = normalizeColor(preset);
    if (color) this.colorSelected.emit(color);
  }

  /** What can be seen on a colour. */
  markOn(color: string): string {
    return hexToHsl(color).lightness > 55 ? '#000' : '#fff';
  }

  // Typed

  updateHexValue(event: Event): void {
    const field = event.target as HTMLInputElement;
    this.hexValue = field.value
      .replace(/[^\da-f]/gi, '')
      .slice(0, 6)
      .toUpperCase();
    // Written back by hand: when only a refused character was typed, `hexValue` is unchanged and a
    // binding would leave that character in the field.
    field.value = this.hexValue;
  }
  confirmCustomColor(): void {
    if (this.validHexValue) this.colorSelected.emit(this.selectedColor);
  }

  // Any colour

  startGradientColorSelection(event: PointerEvent): void {
    if (!event.isPrimary || event.button) return;
    event.preventDefault();
    const field = event.currentTarget as HTMLElement;
    field.focus();
    // With the capture, moves keep arriving when the pointer leaves the field; `takeColorAt` holds
    // them at its edges.
    field.setPointerCapture(event.pointerId);
    this.selectingGradientColor = true;
    this.takeColorAt(event);
  }
  continueGradientColorSelection(event: PointerEvent): void {
    if (this.selectingGradientColor && event.isPrimary) this.takeColorAt(event);
  }
  finishGradientColorSelection(event: PointerEvent): void {
    if (!this.selectingGradientColor || !event.isPrimary) return;
    this.takeColorAt(event);
    this.selectingGradientColor = false;
    (event.currentTarget as Element).releasePointerCapture(event.pointerId);
  }
  /**
   * The colour last previewed stays; nothing goes back to the one before the press.
   */
  cancelGradientColorSelection(): void {
    this.selectingGradientColor = false;
  }

  /**
   * Left to right is hue 0 to 360, top to bottom lightness 90 to 20. In a field of 300 by 140, the
   * point (100, 70) is hue 120 and lightness 90 - 0.5 * 70 = 55. A field without size gives hue 0
   * and lightness 55 instead of a division by zero.
   */
  private takeColorAt({ currentTarget, clientX, clientY }: PointerEvent) {
    const { left, top, width, height } = (currentTarget as Element).getBoundingClientRect();
    const [x, y] = [within(clientX - left, 0, width), within(clientY - top, 0, height)];
    const hue = width ? (x / width) * 360 : 0;
    this.preview(hue, height ? LIGHTEST - (y / height) * RANGE : (DARKEST + LIGHTEST) / 2);
  }

  moveGradientSelection(event: KeyboardEvent): void {
    const arrow = ARROWS[event.key];
    if (!arrow) return;
    event.preventDefault();
    // 0 or 1, the index into both pairs of steps. Hue stops at the ends and does not go round: 355
    // with Shift becomes 360, not 5.
    const size = Number(event.shiftKey);
    this.preview(
      within(this.hue + arrow[0] * HUE_STEPS[size], 0, 360),
      within(this.lightness + arrow[1] * LIGHT_STEPS[size], DARKEST, LIGHTEST),
    );
  }

  /**
   * The hue is kept as given and not read back from the digits: 360 and 0 are the same red, and
   * the marker would jump from the right edge to the left.
   */
  private preview(hue: number, lightness: number) {
    this.hue = hue;
    this.lightness = lightness;
    this.hexValue = hslToHex(hue, 100, lightness).slice(1);
    this.colorPreview.emit(this.selectedColor);
  }

  get markerLeft(): number {
    return this.hue / 3.6;
  }
  /**
   * Percent from the top: lightness 90 is 0, 55 is 50 and 20 is 100, the reverse of `takeColorAt`.
   */
  get markerTop(): number {
    return ((LIGHTEST - this.lightness) / RANGE) * 100;
  }

  // Pinned

  togglePinned(): void {
    this.pinnedChange.emit(!this.pinned);
  }
  startPanelDrag(event: PointerEvent): void {
    if (this.pinned) this.drag.start(event, this.host, this.panelOffset);
  }
  continuePanelDrag(event: PointerEvent): void {
    const offset = this.drag.continue(event);
    if (offset) this.positionChange.emit((this.panelOffset = offset));
  }
  finishPanelDrag(event: PointerEvent): void {
    this.drag.finish(event);
  }
}
