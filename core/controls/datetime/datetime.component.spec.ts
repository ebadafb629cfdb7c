/*
 * Drives the date-time field through a host form, as a user and a page would: the panel is opened,
 * a step button pressed, and done or cancel chosen. The host records what the field emits in the
 * order it comes, and can answer a change by writing another value into the form. The tests
 * compare that record and the form's value, so they cover what is stored as well as what is
 * announced.
 */
import { Component, ViewChild } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { LocalizeService } from '@core/localization/localize.service';
import { provideCore, settle } from '@core/testing/core-testing';
import dayjs from 'dayjs';
import { DatetimeComponent } from './datetime.component';
import type { Presentation } from './presentation';

@Component({
  imports: [DatetimeComponent, ReactiveFormsModule],
  template: `
    <div [formGroup]="frm">
      <app-datetime
        formControlName="fecha"
        label="common.desde"
        [from]="from"
        minuteValues="0,5,10"
        [parseFormat]="format"
        [presentation]="presentation"
        (accepted)="heard.push(['accepted'])"
        (ionCancel)="heard.push(['ionCancel', $any($event.target).value])"
        (valueChanged)="changed($event)"
      />
    </div>
  `,
})
class Host {
  frm = new FormGroup({ fecha: new FormControl<string | null>(null) });
  format = 'YYYY-MM-DD';
  from?: string;
  presentation: Presentation = 'date';
  heard: unknown[][] = [];
  /** What the page makes of a change. */
  corrected?: string;
  @ViewChild(DatetimeComponent) field!: DatetimeComponent;

  changed(event: Event): void {
    this.heard.push(['valueChanged', (event.target as unknown as { value: string }).value]);
    // Writes to the form while the change is still being told, as a page does that rounds or
    // limits a value.
    if (this.corrected) this.frm.setValue({ fecha: this.corrected });
  }
}

describe('DatetimeComponent', () => {
  let fixture: ComponentFixture<Host>;
  let host: Host;
  const find = (selector: string) => fixture.nativeElement.querySelector(selector) as HTMLElement;
  const press = (selector: string) => find(selector).click();
  const later = async () => {
    // One round isn't relied on: the field puts off part of its work with timers, such as reading
    // the form again after done.
    for (let tick = 0; tick < 3; tick++) await settle();
    fixture.detectChanges();
  };
  // Format and presentation reach the field before the value does, since the value is read by
  // them. The press at the end leaves the panel open for the test.
  const show = async (presentation: Presentation, format: string, fecha: string | null) => {
    Object.assign(host, { presentation, format });
    fixture.detectChanges();
    host.frm.setValue({ fecha });
    await later();
    press('.datetime-button');
  };

  beforeEach(() => {
    // The test's page has no top layer.
    Object.assign(HTMLElement.prototype, { showPopover: vi.fn(), hidePopover: vi.fn() });
    TestBed.configureTestingModule({ providers: provideCore() });
    // As in the console, the language is there before the first field.
    TestBed.inject(LocalizeService);
    fixture = TestBed.createComponent(Host);
    host = fixture.componentInstance;
  });

  const today = dayjs().format('YYYY-MM-DD');
  // The host's minuteValues make a minute step 5 long, so 23:58 becomes 00:03, and the date stays
  // because a step past midnight keeps the day. An empty or unreadable value begins today. A
  // format without a time drops the stepped hour when storing.
  it.each<[Presentation, string, string | null, string | null, string]>([
    ['date', 'YYYY-MM-DD', '2026-03-14', null, '2026-03-14'],
    ['date', 'DD/MM/YYYY', '14/03/2026', null, '14/03/2026'],
    ['date', 'YYYY-MM-DD', null, null, today],
    ['date', 'YYYY-MM-DD', 'soon', null, today],
    ['time', 'HH:mm', '09:05:30', null, '09:05'],
    ['time', 'HH:mm', '23:30', '#upTimeHourButton', '00:30'],
    ['date-time', 'YYYY-MM-DD HH:mm', '2026-03-14 23:58', '#upTimeMinuteButton', '2026-03-14 00:03'],
    ['date-time', 'YYYY-MM-DD HH:mm', '2026-03-29 01:05', '#upTimeHourButton', '2026-03-29 02:05'],
    ['date-time', 'YYYY-MM-DD', '2026-03-14', '#upTimeHourButton', '2026-03-14'],
  ])('%s "%s" holding %j, after %s, stores "%s"', async (presentation, format, model, step, stored) => {
    await show(presentation, format, model);
    if (step) press(step);
    press('#AppDatetimeAceptarButton');
    expect([host.frm.value.fecha, host.frm.touched]).toEqual([stored, true]);
  });

  it('tells the page once of a change, and shows what the page has made of it', async () => {
    await show('date-time', 'YYYY-MM-DD HH:mm', '2026-03-14 10:32');
    host.corrected = '2026-03-14 10:40';
    press('#upTimeMinuteButton');
    press('#AppDatetimeAceptarButton');
    await later();
    // From 10:32 one step leads to 10:37, which is announced although the host then puts 10:40 in
    // its place. Behind the first entry exactly one may stand, so a second announcement for the
    // correction would fail here.
    expect(host.heard.slice(1)).toEqual([
      ['valueChanged', dayjs('2026-03-14T10:37').format('YYYY-MM-DDTHH:mm:ssZ')],
    ]);
    // Done reads the form's value back in a later task, which is how the correction comes to be
    // shown.
    expect(host.field.displayValue).toContain('10:40');
  });

  it('"done" with nothing chosen leaves what somebody else has written meanwhile', async () => {
    await show('date-time', 'YYYY-MM-DD HH:mm', '2026-03-14 20:00');
    // The open picker still holds 20:00. As nothing was touched in it, done keeps the field's
    // current value and tells only that it was accepted.
    host.frm.setValue({ fecha: '2026-03-14 22:00' });
    press('#AppDatetimeAceptarButton');
    await later();
    expect([host.frm.value.fecha, host.heard]).toEqual(['2026-03-14 22:00', [['accepted']]]);
  });

  it('is wrong, and says so, while it ends a range before that begins', async () => {
    host.frm.setValue({ fecha: '2026-03-14' });
    const answers = [];
    // A start one day later is a reversed range, the same day is not, and without a start there is
    // nothing to compare. The value never changes here, so validity must follow the start alone.
    for (const from of ['2026-03-15', '2026-03-14', undefined]) {
      host.from = from;
      fixture.detectChanges();
      answers.push([host.frm.valid, !!find('error-message')]);
    }
    expect(answers).toEqual([
      [false, true],
      [true, false],
      [true, false],
    ]);
  });

  it('gives nothing to the form when the edit is given up', async () => {
    await show('time', 'HH:mm', '09:05');
    // The step to 10:05 lives in the picker only, so the cancel event still carries 09:05.
    press('#upTimeHourButton');
    press('.datetime-panel header button');
    await later();
    expect([host.frm.value.fecha, host.heard]).toEqual(['09:05', [['ionCancel', '09:05']]]);
  });

  it('opens for nobody while it is locked', async () => {
    await show('date', 'YYYY-MM-DD', '2026-03-14');
    // Closed first, because an open panel would make the next call return early whether the field
    // is locked or not.
    press('.datetime-panel header button');
    host.field.disabled = true;
    host.field.onClick();
    expect(host.field.editing).toBe(false);
  });
});
