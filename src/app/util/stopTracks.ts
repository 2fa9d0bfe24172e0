/** Lets go of the devices behind a stream. Its owner doesn't hear of that, as of an unplugged one. */
export function stopTracks(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) {
    track.onended = null;
    track.stop();
  }
}
