/*
 * Does two jobs for a phone: it fetches a web page on its behalf, and turns text into speech as a
 * WAV file. Both routes check the body against a schema first and answer 400 when it doesn't fit.
 */
import { bridgeFetchSchema, bridgeSpeechSchema, headlessFetchPath, voiceSynthesizePath } from "#common/fleet/door-protocol.ts";
import { readBody } from "../../bridge/programs/program-request.ts";
import { headlessFetchPage } from "../../page-fetch/page-fetch-family.ts";
import type { LocalVoice } from "../../speech/local-voice.ts";
import { sendJson, tell, type DoorRoute } from "../door/door-server.ts";

/** What a phone can't do by itself: read pages of other sites, and speak with the local voice. */
export function phoneHelperRoutes(voice: Pick<LocalVoice, "synthesize" | "forget">): DoorRoute[] {
  return [
    {
      methods: ["POST"], path: headlessFetchPath,
      async handle(request, response) {
        const { data: asked } = bridgeFetchSchema.safeParse(await readBody(request));
        if (!asked) return tell(response, 400, "This is no web address.");
        sendJson(response, await headlessFetchPage(asked.url, { isPublicOnly: true }));
      },
    },
    {
      methods: ["POST"], path: voiceSynthesizePath,
      async handle(request, response) {
        const { data: speech } = bridgeSpeechSchema.safeParse(await readBody(request));
        if (!speech) return tell(response, 400, "There is nothing to say.");
        // The request object is the key under which the voice knows this job, so the same one goes
        // to synthesize. A phone that leaves early has its speech forgotten.
        response.once("close", () => voice.forget(request));
        try {
          // Order matters: speech.local may replace the defaults before it, but not the emotion
          // and the priority after it.
          const { wav } = await voice.synthesize({ text: speech.text, voice: "", speed: 0, isWhisper: false, ...speech.local, emotion: speech.emotion, priority: "high" }, request);
          response.writeHead(200, { "content-type": "audio/wav", "content-length": wav.length, "cache-control": "no-store" }).end(wav);
        } catch {
          // Few computers have the voice: then the phone speaks with its own.
          response.writeHead(204).end();
        }
      },
    },
  ];
}
