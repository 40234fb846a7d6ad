type Method = (this: unknown, ...args: unknown[]) => unknown;

/** Calls that Chromium refuses by itself, without a word to the program, by the names of the web's Permissions API. */
const REFUSED: readonly (readonly [constructor: string, method: string, permission: string])[] = [
  ['Geolocation', 'getCurrentPosition', 'geolocation'],
  ['Geolocation', 'watchPosition', 'geolocation'],
  ['PushManager', 'subscribe', 'push'],
  ['Navigator', 'requestMIDIAccess', 'midi'],
  ['Clipboard', 'read', 'clipboard-read'],
  ['Clipboard', 'readText', 'clipboard-read'],
  ['Bluetooth', 'requestDevice', 'bluetooth'],
  ['USB', 'requestDevice', 'usb'],
  ['HID', 'requestDevice', 'hid'],
  ['Serial', 'requestPort', 'serial'],
  ['Window', 'queryLocalFonts', 'local-fonts'],
  ['Window', 'getScreenDetails', 'window-management'],
];

/** Runs in the site's own world before its first script, which then finds these methods as if nothing had happened. */
export function refusePermissions(tell: (permission: string) => void): void {
  const telling = (
    owner: unknown,
    method: string,
    tellOf: (args: readonly unknown[]) => void,
    refusal?: () => unknown,
  ) => {
    const place = owner as Record<string, Method> | undefined;
    const original = place?.[method];
    if (!place || !original) return;
    place[method] = {
      // With a name of its own, as the original has.
      [method](this: unknown, ...args: unknown[]) {
        tellOf(args);
        return refusal ? refusal() : Reflect.apply(original, this, args);
      },
    }[method] as Method;
  };
  const prototypeOf = (name: string) => (Reflect.get(globalThis, name) as { prototype: object } | undefined)?.prototype;

  for (const [name, method, permission] of REFUSED) {
    telling(name === 'Window' ? window : prototypeOf(name), method, () => tell(permission));
  }
  telling(Reflect.get(globalThis, 'Notification'), 'requestPermission', () => tell('notifications'));
  telling(prototypeOf('MediaDevices'), 'getUserMedia', ([wanted]) => {
    const { audio, video } = Object(wanted) as MediaStreamConstraints;
    if (audio || video) tell(audio && video ? 'camera-and-microphone' : video ? 'camera' : 'microphone');
  });
  telling(
    prototypeOf('MediaDevices'),
    'getDisplayMedia',
    () => tell('display-capture'),
    // Chromium would wait for ever for a window that nobody sees.
    () => Promise.reject(new DOMException('Permission denied', 'NotAllowedError')),
  );
}
