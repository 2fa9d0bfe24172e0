/** Asks the computer for its microphone, without a picture. */
const captureMicrophone = (): Promise<MediaStream> => navigator.mediaDevices.getUserMedia({ audio: true });

/**
 * Everyone who opens the microphone gets a stream of its own, to mute and to stop, while the computer is asked only
 * when nobody has it open.
 */
export function shareMicrophone(capture = captureMicrophone): () => Promise<MediaStream> {
  let opened: MediaStream[] = [];
  let capturing: Promise<MediaStream> | undefined;

  const keep = (stream: MediaStream): MediaStream => {
    opened.push(stream);
    return stream;
  };
  return async function open(): Promise<MediaStream> {
    opened = opened.filter(({ active }) => active);
    const shared = opened[0]?.clone();
    if (shared) {
      enableAudio(shared, true); // a copy is as mute as its original
      return keep(shared);
    }
    if (capturing) {
      await capturing;
      return open();
    }
    capturing = capture().finally(() => {
      capturing = undefined;
    });
    return keep(await capturing);
  };
}

export const enableAudio = (stream: MediaStream | undefined, enabled: boolean): void => {
  for (const track of stream?.getAudioTracks() ?? []) track.enabled = enabled;
};
