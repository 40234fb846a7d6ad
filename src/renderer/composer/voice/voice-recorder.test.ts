/*
 * Drives the recorder through its phases with a microphone, a sender and a clock that the test
 * controls. prepareRecorder leaves each opening pending until the test settles it by its index, so
 * the order of events doesn't hang on timing. The phases and mock calls that it collects then show
 * what was sent, discarded or reported. A start that leads to a recording settles only when that
 * recording has ended, which is why some starts are not awaited.
 */
import { expect, test, vi } from 'vitest';
import { createVoiceRecorder, type RecorderPhase } from './voice-recorder.ts';

/**
 * Brings both settling functions out of the executor, which runs at once inside the constructor,
 * so the empty placeholders are replaced before anybody can call them.
 */
function promised<Value>() {
  let resolve: (value: Value) => void = () => {};
  let reject: (error: Error) => void = () => {};
  const promise = new Promise<Value>((onResolved, onRejected) => {
    resolve = onResolved;
    reject = onRejected;
  });
  return { promise, resolve, reject };
}

/** One whose microphone opens when the test says so, and may be unplugged. */
function prepareRecorder() {
  const phases: RecorderPhase[] = [];
  const openings: ReturnType<typeof promised<ReturnType<typeof microphone>>>[] = [];
  const send = vi.fn(async (_sound: Blob, _durationMs: number) => {});
  const fail = vi.fn();
  const clock = { time: 1000 };
  const recorder = createVoiceRecorder({
    open() {
      const opening = promised<ReturnType<typeof microphone>>();
      openings.push(opening);
      return opening.promise;
    },
    send,
    fail,
    now: () => clock.time,
    onPhase: (phase) => phases.push(phase),
  });
  return { recorder, phases, openings, send, fail, clock };
}

/**
 * finish and discard both settle ended, so a start that waits for it can return. During a stop
 * this gives the recorder a second occasion to stop, which its check of the current recording has
 * to turn away.
 */
function microphone() {
  const { promise: ended, resolve: unplug } = promised<void>();
  const finish = vi.fn(async () => {
    unplug();
    return new Blob(['а']);
  });
  return { level: () => 0.5, ended, unplug, finish, discard: vi.fn(unplug) };
}

test('what was said is sent once, however often it is stopped', async () => {
  const { recorder, phases, openings, send, clock } = prepareRecorder();
  void recorder.start();
  // The phase is already opening, since start sets it before its first await, so this call returns
  // without asking for a second microphone.
  void recorder.start();
  expect(openings).toHaveLength(1);
  openings[0]!.resolve(microphone());
  // start goes on only after the opening has settled. If the clock moved before that, the
  // recording would begin at 6000 and last 0 ms, not run from 1000 to 6000.
  await vi.waitFor(() => expect(recorder.phaseNow()).toBe('recording'));
  clock.time += 5000;
  await Promise.all([recorder.stop(), recorder.stop()]);
  expect(recorder.cancel()).toBe(false);
  expect(send.mock.calls).toEqual([[expect.any(Blob), 5000]]);
  expect(phases).toEqual(['opening', 'recording', 'sending', 'idle']);
});

test('what was said before the microphone was unplugged is sent, too', async () => {
  const { recorder, openings, send } = prepareRecorder();
  const started = recorder.start();
  const opened = microphone();
  openings[0]!.resolve(opened);
  await vi.waitFor(() => expect(recorder.phaseNow()).toBe('recording'));
  opened.unplug();
  await started;
  expect(send).toHaveBeenCalledTimes(1);
  expect(recorder.phaseNow()).toBe('idle');
});

test('a microphone that comes after it was cancelled is switched off, also when another is being opened', async () => {
  const { recorder, openings, send } = prepareRecorder();
  const first = recorder.start();
  expect(recorder.cancel()).toBe(true);
  void recorder.start();
  const late = microphone();
  openings[0]!.resolve(late);
  await first;
  // The late microphone belongs to opening number 1, but the cancel made it 2 and the second start
  // 3, so it is discarded and leaves the newer opening's phase alone.
  expect(late.discard).toHaveBeenCalled();
  expect(recorder.phaseNow()).toBe('opening');
  const wanted = microphone();
  openings[1]!.resolve(wanted);
  await vi.waitFor(() => expect(recorder.phaseNow()).toBe('recording'));
  expect(recorder.cancel()).toBe(true);
  expect(wanted.discard).toHaveBeenCalled();
  expect(send).not.toHaveBeenCalled();
});

test('after a failure one can begin anew', async () => {
  const { recorder, openings, send, fail } = prepareRecorder();
  const started = recorder.start();
  openings[0]!.reject(new Error('busy'));
  await started;
  send.mockRejectedValueOnce(new Error('lost'));
  await recorder.resend(new Blob(), 1);
  // One call for the microphone, one for the sending. Both errors go to fail and neither promise
  // rejects, so the awaits above pass.
  expect(fail).toHaveBeenCalledTimes(2);
  expect(recorder.phaseNow()).toBe('idle');
});
