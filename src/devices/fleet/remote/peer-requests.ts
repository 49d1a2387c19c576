import { botManager } from "#bots/manager/bot-manager.ts";
import { promptRequestSchema, questionAnswerSchema, sessionSignalSchema, spokenReplyRequestSchema, type PeerPath, type PromptLine } from "#common/fleet/door-protocol.ts";
import { createId } from "#common/ids.ts";
import type { PeerRequest } from "#common/operations/fleet-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { z } from "zod";
import type { FleetCore } from "../fleet-types.ts";
import { botConfigSchema } from "./remote-views.ts";

const mostMessages = 60;
/** In pixels. It is looked at on a phone, and taken again and again. */
const longestScreenEdge = 1280;
const savedConfigSchema = z.object({ config: botConfigSchema });

/** Prompts of other devices that run here, by the request that waits for their end. */
const running = new Map<string, AbortController>();
const questions = new Map<string, (isApproved: boolean) => void>();

/** Each device has a chat of its own: the owner's screen stays as he has left it. */
export function chatOfDevice(deviceId: string): string {
  return `session_device_${deviceId}`;
}

/** Answers what the owner's other devices ask at this studio's door. Gives back what ends that. */
export function servePeers(core: FleetCore): () => void {
  const { fleetServePeers, onFleetPeerRequest, onFleetPeerGone } = getShellBridge() ?? {};
  if (!fleetServePeers) return () => {};
  const stops = [
    onFleetPeerRequest?.((request) => void answer(core, request)),
    onFleetPeerGone?.(({ requestId }) => running.get(requestId)?.abort()),
  ];
  void fleetServePeers({ isServing: true }).catch(() => {});
  return () => {
    for (const stop of stops) stop?.();
    void fleetServePeers({ isServing: false }).catch(() => {});
  };
}

/** Whether a reply belongs to a prompt that came through the door; then it is on its way. */
export function answerPeerPrompt(requestId: string, result: Readonly<Record<string, unknown>>): boolean {
  if (!running.delete(requestId)) return false;
  const { reply, error } = result;
  tellSender(requestId, error ? { type: "failed", error: String(error) } : { type: "done", reply: String(reply ?? "") }, true);
  return true;
}

async function answer(core: FleetCore, request: PeerRequest): Promise<void> {
  if (request.path === "execute-prompt") return runPrompt(request);
  const part = await answerTo[request.path](core, request).catch((error: unknown) => ({ ok: false, error: reasonOf(error) }));
  await getShellBridge()?.fleetAnswerPeer?.({ requestId: request.requestId, part, isLast: true }).catch(() => {});
}

const answerTo: Record<Exclude<PeerPath, "execute-prompt">, (core: FleetCore, request: PeerRequest) => Promise<object>> = {
  async "remote-session"(core, { body, device }) {
    const signal = sessionSignalSchema.parse(body);
    const { manager } = core;
    if (signal.action === "start") {
      // The name is the one under which the owner has let it in.
      manager.applyIncomingRemoteSessionStart({
        sessionId: signal.sessionId, controllerDeviceId: device.id, controllerDeviceName: device.name, controllerOs: signal.controllerOs,
        controllerEndpoint: signal.controllerEndpoint, startedAt: Date.now(),
      });
      const { activeBotId, activeBotName, activeBotIcon } = core.getState().masterAccount;
      return { ok: true, activeBotId, activeBotName, activeBotIcon };
    }
    if (signal.action === "end") manager.applyIncomingRemoteSessionEnd(device.name);
    else manager.applyRemoteSessionRejectedByTarget(device.id, device.name);
    return { ok: true };
  },

  async "remote-chat"(_core, { device }) {
    const messages = findSession(chatOfDevice(device.id))?.messages.slice(-mostMessages) ?? [];
    return { ok: true, messages: messages.map(({ id, role, content, timestamp }) => ({ id, role, content, timestamp })) };
  },

  async "remote-bot-config"(_core, { method, body }) {
    const bot = botManager.getActiveBot();
    const { geminiVoice, ttsEngine } = currentSettings.getState();
    if (method === "GET") {
      return { ok: true, config: { activeBotId: bot?.id, activeBotName: bot?.name, activeBotIcon: bot?.icon, facePresetId: bot?.facePresetId, geminiVoice, ttsEngine } };
    }
    const { config } = savedConfigSchema.parse(body);
    if (config.activeBotId) await botManager.selectBot(config.activeBotId, undefined, true);
    const voice = { ...(config.geminiVoice && { geminiVoice: config.geminiVoice }), ...(config.ttsEngine && { ttsEngine: config.ttsEngine }) };
    if (Object.keys(voice).length > 0) await updateSettings((settings) => ({ ...settings, ...voice }));
    return { ok: true };
  },

  async screen(core, { device }) {
    // The banner has to say who looks.
    if (core.getState().incomingRemoteSession?.controllerDeviceId !== device.id) return { ok: false, error: "Begin to work on this computer first." };
    const taken = await getShellBridge()?.fleetTakeScreen?.();
    if (!taken?.ok) return taken ?? { ok: false, error: "This computer shows no screen." };
    const { compressImageToWebp } = await import("#models/home-base/compress-image.ts");
    return { ok: true, dataUrl: (await compressImageToWebp(taken.dataUrl, { maxEdge: longestScreenEdge })).dataUrl };
  },

  async "spoken-reply"(_core, { body }) {
    const dataUrl = await botVoiceEngine.synthesizeRemoteVoiceReplyDataUrl(spokenReplyRequestSchema.parse(body).text, currentSettings.getState());
    return dataUrl ? { ok: true, dataUrl } : { ok: false, error: "This computer has no voice for it." };
  },

  async "answer-question"(_core, { body }) {
    const { questionId, isApproved } = questionAnswerSchema.parse(body);
    const decide = questions.get(questionId);
    decide?.(isApproved);
    return decide ? { ok: true } : { ok: false, error: "The question is over." };
  },
};

function runPrompt({ requestId, device, body }: PeerRequest): void {
  const { data: asked } = promptRequestSchema.safeParse(body);
  if (!asked) return tellSender(requestId, { type: "failed", error: "There is nothing to do." }, true);
  const hangUp = new AbortController();
  running.set(requestId, hangUp);
  sendWindowEvent("daravor-remote-fleet-prompt", {
    cloudCommandId: requestId, prompt: asked.prompt, ...(asked.botId && { botId: asked.botId }), fromDevice: device.name,
    sessionId: chatOfDevice(device.id), signal: hangUp.signal, ask: (text, over) => ask(requestId, text, over),
  });
}

/** The question goes to the device that has sent the prompt. Null when it is answered elsewhere first. */
function ask(requestId: string, text: string, over: AbortSignal): Promise<boolean | null> {
  const questionId = createId("ask", 8);
  return new Promise((resolve) => {
    const end = (isApproved: boolean | null) => {
      if (!questions.delete(questionId)) return;
      if (isApproved === null && running.has(requestId)) tellSender(requestId, { type: "question-over", questionId }, false);
      resolve(isApproved);
    };
    questions.set(questionId, end);
    over.addEventListener("abort", () => end(null), { once: true });
    tellSender(requestId, { type: "question", questionId, text }, false);
  });
}

function tellSender(requestId: string, part: PromptLine, isLast: boolean): void {
  void getShellBridge()?.fleetAnswerPeer?.({ requestId, part, isLast }).catch(() => {});
}
