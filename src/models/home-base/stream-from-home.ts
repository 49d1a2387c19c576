/*
 * Runs one model call on the paired computer and fills the call's reply with the answer. Text goes
 * in piece by piece through onChunk while inferViaHomeBaseGpu is still running. Its result then
 * only decides whether the reply is ended or a ProviderError with words for the owner is thrown;
 * no cloud model steps in here.
 */
import { systemTextOf, type ModelCall } from "../clients/model-call.ts";
import { ProviderError } from "../clients/provider-request.ts";
import { answersElsewhere } from "./answers-elsewhere.ts";
import { inferViaHomeBaseGpu } from "./infer.ts";

const unreachable = "home_base_unreachable_within_800ms";
/** The owner has taken his computer back there. What he has written needs a model of its own then. */
const isNotAtWork = "Your computer doesn't work for this phone at the moment. Tap “Work on it” under “Map”, then try again.";
const reasons: Partial<Record<string, string>> = {
  [unreachable]: "Your computer at home doesn't answer, or has no model of its own. The studio has to be open there, and let your devices in.",
  home_base_http_503: "Your computer at home is busy with other work, or its model doesn't answer. Try again in a moment.",
  home_base_http_401: "Your computer doesn't know this device any more. Connect it again there: Settings, Devices.",
};

/** For a phone, the local model is the one of its computer. */
export async function streamFromHome({ context, messages, reply, signal }: ModelCall): Promise<void> {
  const answer = await inferViaHomeBaseGpu({
    messages: messages.map(({ role, text, images }) => ({
      role, content: text, attachments: images.map(({ mediaType, data }) => ({ kind: "image", dataUrl: `data:${mediaType};base64,${data}` })),
    })),
    systemPrompt: systemTextOf(context), isContinuation: context.isContinuation, signal, onChunk: (text) => reply.add(text),
  });
  // A stop during the probe comes back as an unhandled result, so it has to be caught before it
  // turns into a ProviderError.
  signal?.throwIfAborted();
  // Has to come before the lookup below, which holds other words for the same reason.
  if (answer.handled === false && answer.fallbackReason === unreachable && !answersElsewhere.getState()) throw new ProviderError(isNotAtWork);
  if (!answer.handled) throw new ProviderError(reasons[answer.fallbackReason] ?? `Your computer at home gave no whole answer (${answer.fallbackReason}).`);
  reply.end(answer.isCutShort ? "length" : "stop");
}
