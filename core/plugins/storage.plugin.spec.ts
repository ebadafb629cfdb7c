/*
 * Checks how StoragePlugin composes its keys, treats empty values and limits what a clear removes.
 * The tests get their service from open(), write through it, and turn to the raw store behind
 * ready() where full keys matter.
 */
import { TestBed } from '@angular/core/testing';
import { PLUGINS_CONFIG } from './plugins-config';
import { StoragePlugin } from './storage.plugin';

const open = (name?: string) => {
  // TestBed refuses new providers once its injector exists, so it is reset first.
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({
    providers: [
      {
        provide: PLUGINS_CONFIG,
        useValue: {
          debugEnabled: false,
          debugPlugins: [],
          app: name === undefined ? undefined : { package: name },
        },
      },
    ],
  });
  return TestBed.inject(StoragePlugin);
};

describe('StoragePlugin', () => {
  // A missing package counts as an empty one, so its keys still begin with a dot.
  it.each([
    ['com.a', undefined, 'com.a.x'],
    ['com.a', 'p', 'com.a.p.x'],
    ['', undefined, '.x'],
    [undefined, 'p', '.p.x'],
  ])('keeps package %j, prefix %j, key x under %s', async (name, prefix, full) => {
    const storage = open(name);
    await storage.set('x', { deep: [1, 'a'] }, prefix);
    expect(await (await storage.ready()).keys()).toContain(full);
    expect(await storage.get('x', prefix)).toEqual({ deep: [1, 'a'] });
    expect(await storage.keys(prefix)).toEqual(['x']);
    await storage.clear();
  });

  it.each([[0], [false], [''], [null], [undefined]])('reads %j back as nothing', async (value) => {
    const storage = open('com.a');
    // The earlier value shows that writing an empty one deletes the entry.
    await storage.set('x', 'before');
    expect(await storage.set('x', value)).toBe(true);
    expect(await storage.get('x')).toBeUndefined();
  });

  it('clears a prefix, or the whole package and no other one', async () => {
    const storage = open('com.a');
    await storage.set('x', 1);
    await storage.set('x', 1, 'p');
    // This key begins with "com.a" but not with "com.a.", so the closing dot must keep it out of
    // the clear.
    await (await storage.ready()).set('com.ab.x', 1);
    expect((await storage.keys()).sort()).toEqual(['p.x', 'x']);
    await storage.clear('p');
    expect(await storage.keys()).toEqual(['x']);
    await storage.clear();
    expect(await storage.length()).toBe(0);
    expect(await (await storage.ready()).keys()).toEqual(['com.ab.x']);
  });
});
