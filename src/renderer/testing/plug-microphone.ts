import { onTestFinished, vi } from 'vitest';

/** A microphone that hums. */
export function plugMicrophone(): { readonly track: () => MediaStreamTrack } {
  const context = new AudioContext();
  const sound = new OscillatorNode(context);
  sound.start();
  let track: MediaStreamTrack | undefined;
  const spy = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    // Chromium lets no page make a sound before somebody has pressed something.
    await context.resume();
    const { stream } = sound.connect(new MediaStreamAudioDestinationNode(context)) as MediaStreamAudioDestinationNode;
    [track] = stream.getTracks();
    return stream;
  });
  onTestFinished(() => {
    spy.mockRestore();
    return context.close();
  });
  return { track: () => track! };
}
