/*
 * Checks which element focusToDo focuses, given each vehicle's next step, who drives it and which
 * vehicle was opened. Every case builds its own cards and buttons, with ids that say what was
 * focused.
 */
import type { VehicleActionName } from '../reglas/vehicle-actions';
import type { VehicleView } from '../reglas/view';
import { sampleVehicle } from '../testing';
import { TripHands } from './trip-hands';

const GIVE = 'servicios.asignar';
const GO = 'servicios.asignarDisponible';

/** For each vehicle its next step, with whether the user drives it; the vehicle that was opened; where the hands are. */
const CASES: [steps: [VehicleActionName, boolean][], opened: number | undefined, on: string][] = [
  [[[GIVE, false]], undefined, 'button 1'],
  [[[GO, false]], undefined, 'card 1'],
  [[[GO, true]], undefined, 'button 1'],
  [
    [
      [GO, false],
      [GIVE, false],
    ],
    undefined,
    'button 2',
  ],
  [
    [
      [GIVE, false],
      [GIVE, false],
    ],
    2,
    'button 2',
  ],
  [
    [
      [GIVE, false],
      [GO, false],
    ],
    2,
    'button 1',
  ],
  [
    [
      ['servicios.confirmar', false],
      [GO, false],
    ],
    2,
    'card 2',
  ],
];

it.each(CASES)('the hands begin where one goes on: %j, opened %s: %s', (steps, opened, on) => {
  const element = document.body.appendChild(document.createElement('div'));
  element.innerHTML = steps
    .map(
      (_, i) => `<p tabindex="-1" id="card ${i + 1}" data-vehicle="${i + 1}">
      <button class="to-do" id="button ${i + 1}">x</button></p>`,
    )
    .join('');
  // With steps GIVE and GO and vehicle 2 opened, GO is neither an office step nor the user's own,
  // so the search goes on for a GIVE and ends on button 1.
  const vehicles = steps.map(([name, isMine], i) => {
    return { prestacion: sampleVehicle({ idreg: i + 1 }), actions: [name], isMine } as unknown as VehicleView;
  });
  const hands = new TripHands(
    { element, later: () => undefined, takeHands: () => undefined },
    () => vehicles,
  );
  // Nothing is laid out here.
  for (const one of element.querySelectorAll('*')) one.getClientRects = () => [{}] as unknown as DOMRectList;
  // focusToDo scrolls to what it has focused, and the test's DOM may lack this method.
  Element.prototype.scrollIntoView ??= () => undefined;
  hands.own = opened;
  // The array is evaluated from left to right, so the active element is read after the focus has
  // moved.
  expect([hands.focusToDo(), document.activeElement?.id]).toEqual([true, on]);
  element.remove();
});
