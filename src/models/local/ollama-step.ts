/*
 * Sends one system and one user prompt to a local model and returns the text or a short reason for
 * its absence. The model is the caller's override or the one the host names for the role; the
 * question then goes out under a GPU slot. One time limit covers the wait for the slot and the
 * answer. Failures, thrown ones included, become a result with ok false.
 */
import { anySignal } from "#common/any-signal.ts";
import { GpuSlotError, type GpuSlotRequest } from "./gpu-slots.ts";
import type { LocalHost } from "./local-model-host.ts";
import { askLocalModel } from "./local-question.ts";
import type { makeModelOperations } from "./model-operations.ts";
import { chatTextOf } from "./ollama-server.ts";

export interface LocalStepRequest extends Pick<GpuSlotRequest, "workflowRole" | "priority" | "signal" | "callerLabel" | "botId"> {
  systemPrompt: string;
  userPrompt: string;
  /** Data addresses or base64 texts. */
  images?: string[];
  modelOverride?: string;
  /** For the wait and the answer together. */
  timeoutMs: number;
  /** The model answers at once instead of thinking first. */
  preferNoThink?: boolean;
}

export interface LocalStepResult {
  ok: boolean;
  text: string;
  model: string;
  /** Why not: "timeout", "aborted", "network", "http_<status>", "empty_reply", or why there was no GPU slot. */
  reason?: string;
}

/** Runs single prompts on the owner's local model server. */
export function makeOllamaStep(
  host: LocalHost,
  memory: Pick<ReturnType<typeof makeModelOperations>, "markLocalOllamaModelActive" | "scheduleIdleOllamaVramUnload">,
) {
  async function runLocalOllamaStep(request: LocalStepRequest): Promise<LocalStepResult> {
    const { timeoutMs, modelOverride, workflowRole, priority, callerLabel, botId } = request;
    const model = modelOverride?.trim() || host.resolveSessionResidentModel(workflowRole);
    // The clock starts before the slot is requested, so a long queue leaves less time for the
    // answer.
    const limit = AbortSignal.timeout(timeoutMs);
    const signal = anySignal(limit, request.signal);
    const slot = { workflowRole, priority, callerLabel, botId, signal, leaseMaxHoldMs: timeoutMs };
    try {
      const result = await ask(model, request, slot);
      // An answer that broke off looks empty.
      return !result.ok && limit.aborted ? { ...result, reason: "timeout" } : result;
    } catch (error) {
      // When the limit has passed, "timeout" replaces whatever error the abort caused. A stop by
      // the caller keeps the reason of the error itself.
      const reason = error instanceof GpuSlotError ? error.reason : String(error);
      return { ok: false, text: "", model, reason: limit.aborted ? "timeout" : reason };
    }
  }

  async function ask(model: string, request: LocalStepRequest, slot: GpuSlotRequest): Promise<LocalStepResult> {
    const { systemPrompt, userPrompt, images, preferNoThink } = request;
    // Marks the model as in use before the question goes out; the finally below schedules the idle
    // unload whether the question succeeds or rejects.
    memory.markLocalOllamaModelActive(model);
    const result = await askLocalModel(host.getProfile().ollamaEndpoint, {
      model,
      think: preferNoThink ? false : undefined,
      options: { num_ctx: host.resolveOptimalLocalNumCtx(model) },
      messages: [
        { role: "system", content: systemPrompt },
        { role: "user", content: userPrompt, images: images?.map(withoutDataPrefix) },
      ],
    }, slot).finally(() => memory.scheduleIdleOllamaVramUnload());
    const text = result.ok ? await chatTextOf(result.response) : "";
    if (text) return { ok: true, text, model };
    // A success without usable text is "empty_reply", and a refusal carries its status: 503 gives
    // "http_503".
    const reason = result.ok ? "empty_reply" : result.reason === "status" ? `http_${result.response.status}` : result.reason;
    return { ok: false, text: "", model, reason };
  }

  return { runLocalOllamaStep };
}

/**
 * Drops everything up to the first comma of a data address: "data:image/png;base64,AAAA" becomes
 * "AAAA". Plain base64 text passes unchanged.
 */
function withoutDataPrefix(image: string): string {
  return image.replace(/^data:[^,]*,/, "");
}
