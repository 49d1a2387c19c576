import { toDataUrl } from "#platform/data-url.ts";
import { spokenPartOf } from "../text/spoken-part.ts";
import type { CloudVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";

const longestText = 260;
const largestSound = 180 * 1024;
const longestDataUrl = 250 * 1024;

/** For a device of the owner that has sent a prompt: the beginning of the reply in the bot's own voice. */
export function createSpokenReply(engine: VoiceEngine): Pick<CloudVoiceMethods, "synthesizeRemoteVoiceReplyDataUrl"> {
  return {
    async synthesizeRemoteVoiceReplyDataUrl(reply, settings) {
      // Others may be in the room there, too.
      const text = engine.cleanTextForSpeech(spokenPartOf(reply).text).slice(0, longestText).trim();
      if (!text) return undefined;
      const sound = await engine.synthesizeGeminiWavBlob(text, settings, engine.speechAbortId).catch(() => null);
      if (!sound || sound.size === 0 || sound.size > largestSound) return undefined;
      const dataUrl = await toDataUrl(sound).catch(() => "");
      return dataUrl && dataUrl.length <= longestDataUrl ? dataUrl : undefined;
    },
  };
}
