import { parseCondition } from '@core/util/condition';
import { callCenterKeybindings, isPressed, judgeContext, withDefaults } from './keyboard-shortcut.model';

const press = (key: string, ...held: ('ctrlKey' | 'shiftKey' | 'altKey' | 'metaKey')[]) => ({
  key,
  ctrlKey: false,
  shiftKey: false,
  altKey: false,
  metaKey: false,
  ...Object.fromEntries(held.map((name) => [name, true])),
});

describe('the keys of a shortcut', () => {
  it.each([
    ['Ctrl+2', press('2', 'ctrlKey'), true],
    ['Ctrl+2', press('2'), false],
    ['Ctrl+R', press('r', 'ctrlKey'), true],
    ['Ctrl+R', press('R', 'ctrlKey', 'shiftKey'), true],
    ['Ctrl+Shift+R', press('r', 'ctrlKey'), false],
    ['Alt+Meta+Enter', press('Enter', 'altKey', 'metaKey'), true],
    ['F5', press('F5'), true],
    ['Ctrl+', press('+', 'ctrlKey'), false],
    ['', press('a'), false],
  ])('%s', (keybinding, keys, expected) => expect(isPressed(keybinding, keys)).toBe(expected));
});

describe('where a shortcut holds', () => {
  const here = { callCenter: true, inputFocus: true, isMac: false, isWindows: false };
  it.each<[string, boolean, string[]]>([
    ['callCenter', true, ['callCenter']],
    ['callCenter && !inputFocus', false, ['callCenter', 'inputFocus']],
    ['isMac || isWindows && callCenter', false, ['callCenter']],
    ['!(isMac || isWindows)', true, []],
    ['(callCenter', false, []],
    ['callCenter &&', false, []],
    ['callCenter isMac', false, []],
    ['callCenter & isMac', false, []],
    ['callCenter || true', false, []],
    ['callCenter || elsewhere', false, []],
  ])('%s', (context, isValid, validContexts) =>
    expect(judgeContext(parseCondition(context), here)).toEqual({ isValid, validContexts }),
  );
});

describe("a user's own shortcuts", () => {
  it('come first and take the place of the default of their command', () => {
    const own = { command: 'callCenterPanels.servicios', keybinding: 'Ctrl+9', context: 'callCenter' };
    const list = withDefaults([own]);
    expect(list[0]).toBe(own);
    expect(list.map(({ keybinding }) => keybinding)).toEqual([
      'Ctrl+9',
      'Ctrl+1',
      'Ctrl+3',
      'Ctrl+P',
      'Ctrl+R',
    ]);
    expect(withDefaults()).toEqual(callCenterKeybindings);
  });
});
