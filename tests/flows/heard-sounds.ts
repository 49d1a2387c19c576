import type { Page } from "@playwright/test";

/** Notes how long each sound is that the page plays. To be called before the studio is opened; gives back what reads them, in seconds. */
export async function noteHeardSounds(page: Page): Promise<() => Promise<number[]>> {
  await page.addInitScript(() => {
    const heard: number[] = [];
    Object.assign(window, { heard });
    const start = AudioBufferSourceNode.prototype.start;
    AudioBufferSourceNode.prototype.start = function (...given) {
      heard.push(this.buffer?.duration ?? 0);
      return start.apply(this, given);
    };
  });
  return () => page.evaluate(() => (window as unknown as { heard: number[] }).heard.map((seconds) => Math.round(seconds * 10) / 10));
}
