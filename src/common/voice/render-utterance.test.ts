/*
 * Renders with one voice table missing at a time, on a model that gives constant samples, to show
 * which voices a render can do without. Only the loss of the base voice may fail it.
 */
import { expect, it } from "vitest";
import { styleSize } from "./blend-styles.ts";
import { renderUtterance, type KokoroParts } from "./render-utterance.ts";

const model = async () => ({ waveform: { data: new Float32Array(2400).fill(0.1) } });
/**
 * Nine tokens are far below the limit, so the text isn't cut in two.
 */
const tokenizer = () => ({ input_ids: { dims: [1, 9] } });

/** A voice that has lost the file `missing`. */
function speakWithout(missing: string, voice: string, emotion: string): Promise<ArrayBuffer> {
  const readVoice = async (id: string) => {
    if (id === missing) throw new Error(`${id} is gone.`);
    return new Float32Array(510 * styleSize);
  };
  return renderUtterance({ model, tokenizer, readVoice } as unknown as KokoroParts, { text: "Fine.", voice, speed: 1, isWhisper: false, emotion });
}

it("speaks without a voice that would only colour it", async () => {
  // In the last two cases the missing voice is the one mixed into af_heart and into
  // oriwen_signature_hd.
  for (const [missing, voice, emotion] of [["af_nova", "af_heart", "excited"], ["af_aoede", "af_heart", ""], ["am_fenrir", "oriwen_signature_hd", ""]] as const) {
    expect((await speakWithout(missing, voice, emotion)).byteLength).toBeGreaterThan(2400);
  }
  await expect(speakWithout("af_heart", "af_heart", "")).rejects.toThrow("gone");
});
