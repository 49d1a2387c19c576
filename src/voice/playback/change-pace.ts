/** Half of a piece: some periods of the voice. */
const hopSeconds = 0.015;
/** One period of a deep voice, half of it to each side. */
const searchSeconds = 0.008;
/** Where two pieces fit can be heard in every fourth sample of 48,000 a second. */
const comparedPerSecond = 12_000;

/** Speech that is quicker or slower at its own pitch: overlapping pieces of it, each taken from where it goes on most smoothly. */
export function changePace(sound: Float32Array, sampleRate: number, pace: number): Float32Array<ArrayBuffer> {
  const hop = Math.round(sampleRate * hopSeconds);
  const reach = Math.round(sampleRate * searchSeconds);
  const stride = Math.max(1, Math.round(sampleRate / comparedPerSecond));
  const length = Math.round(sound.length / pace);
  const paced = new Float32Array(length + 2 * hop);
  let goesOnAt = 0;
  for (let to = 0; to < length; to += hop) {
    const from = to === 0 ? 0 : smoothest(Math.round(to * pace));
    for (let index = 0; index < 2 * hop; index++) {
      const share = to === 0 && index < hop ? 1 : Math.sin((Math.PI * index) / (2 * hop)) ** 2;
      paced[to + index] = (paced[to + index] ?? 0) + share * (sound[from + index] ?? 0);
    }
    goesOnAt = from + hop;
  }
  return paced.slice(0, length);

  function smoothest(around: number): number {
    let [best, leastDifference] = [around, Infinity];
    for (let from = Math.max(0, around - reach); from <= around + reach; from += stride) {
      let difference = 0;
      for (let index = 0; index < hop; index += stride) difference += Math.abs((sound[from + index] ?? 0) - (sound[goesOnAt + index] ?? 0));
      if (difference < leastDifference) [best, leastDifference] = [from, difference];
    }
    return best;
  }
}
