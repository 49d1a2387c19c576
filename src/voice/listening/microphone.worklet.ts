/** What the sound's own thread knows; the page's types don't. */
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void;

const frameLength = 512;

registerProcessor("microphone", class extends AudioWorkletProcessor {
  #frame = new Float32Array(frameLength);
  #filled = 0;

  /** Called with 128 samples at a time. */
  process([input]: Float32Array[][]): boolean {
    const [samples] = input ?? [];
    if (!samples) return true;
    this.#frame.set(samples, this.#filled);
    this.#filled += samples.length;
    if (this.#filled < frameLength) return true;
    this.port.postMessage(this.#frame, [this.#frame.buffer]);
    this.#frame = new Float32Array(frameLength);
    this.#filled = 0;
    return true;
  }
});
