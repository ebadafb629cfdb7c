/*
 * Checks how DevicePlugin reads, shares and classifies the device record, against a fake phone
 * placed in a global. Since the constructor starts reading by itself, the fake has to be in place
 * before the plug-in is injected.
 */
import { TestBed } from '@angular/core/testing';
import { DevicePlugin } from './device.plugin';

/** Puts the page on a phone whose device plug-in answers `info`. */
function onPhone(info: object, getId = async () => 'id-1') {
  globalThis.phonePlatform = {
    name: 'ios',
    plugins: { Device: { getId, getInfo: async () => info } },
  };
}

describe('DevicePlugin', () => {
  afterEach(() => (globalThis.phonePlatform = undefined));

  it('reads the device once for all who wait, and answers the whole record', async () => {
    const getId = vi.fn(async () => 'id-1');
    onPhone({ platform: 'ios', operatingSystem: 'ios', osVersion: '18', isVirtual: false }, getId);
    const device = TestBed.inject(DevicePlugin);
    expect(device.instant).toEqual({});
    const [first, second] = await Promise.all([device.ready(), device.ready()]);
    // The constructor's own reading counts too: three calls to ready() share one promise.
    expect(getId).toHaveBeenCalledTimes(1);
    expect(first).toBe(second);
    expect(first).toMatchObject({ uuid: 'id-1', platform: 'ios', langCode: 'en-US', isoCode: 'en' });
    expect(device.instant).toMatchObject({ isRealPhone: true, isIos: true, isDesktopShell: false });
  });

  it('takes a simulator for what it is: the system without the phone', async () => {
    // Here isVirtual makes the difference: isIos looks only at the platform, while isRealPhone
    // also demands real hardware, so platformClass() falls to 'web'.
    onPhone({ platform: 'ios', operatingSystem: 'ios', osVersion: '18', isVirtual: true });
    const device = TestBed.inject(DevicePlugin);
    expect(await device.isIos).toBe(true);
    expect(await device.isRealPhone).toBe(false);
    expect(await device.isReal('ios')).toBe(false);
    expect(await device.platformClass()).toBe('web');
  });

  it('starts again after a failed reading', async () => {
    onPhone({ platform: 'ios' }, vi.fn().mockRejectedValueOnce(new Error('busy')).mockResolvedValue('id-2'));
    const device = TestBed.inject(DevicePlugin);
    // This joins the constructor's reading, which used up the single rejection; the next call asks
    // for the identifier again.
    await expect(device.ready()).rejects.toThrow('busy');
    expect((await device.ready()).uuid).toBe('id-2');
  });
});
