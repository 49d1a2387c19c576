/*
 * Listens to the shell bridge for requests that other devices send to this studio and hands each
 * to the handler for its path. A handler returns one object, which goes back under the request's
 * id; prompts leave that path early and are answered elsewhere. What the handlers for the desk,
 * the screen, open questions and chat news give depends on an incoming session of the asking
 * device, which they look up in the fleet state. A shared map of abort controllers ties a device's
 * hanging up to the handler still working for it. Losing its place on the door's list ends a
 * device's prompts and sessions too.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import {
  doorKeySchema, openQuestionRequestSchema, promptStopSchema, questionAnswerSchema, sessionOverRequestSchema, sessionSignalSchema, spokenReplyRequestSchema,
  type PeerPath,
} from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { PeerRequest } from "#common/operations/fleet-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { saidIn } from "#conversation/session/owners-words.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { getShellBridge, getShellConnection } from "#platform/shell/shell-bridge.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { z } from "zod";
import type { FleetCore } from "../fleet-types.ts";
import { chatOfDevice } from "./chat-names.ts";
import { chatNewsRequestSchema, tellChatNews, tellListChanges } from "./chat-news.ts";
import { answerQuestion, noteGone, stopPrompt, stopPromptsOf, takePrompt } from "./incoming-prompts.ts";
import { waitForEnd } from "./incoming-sessions.ts";
import { askMissionDesk } from "./mission-desk.ts";
import { answerOpenQuestion, waitForOther } from "./open-question.ts";
import { alreadyLetIn, mayGetToken } from "./peer-calls.ts";
import { botConfigSchema } from "./remote-views.ts";

const mostMessages = 60;
/** In pixels. It is looked at on a phone, and taken again and again. */
const longestScreenEdge = 1280;
const savedConfigSchema = z.object({ config: botConfigSchema });

/** For answers that take their time. */
const hangUps = new Map<string, AbortController>();

/** Answers what the owner's other devices ask at this studio's door. Gives back what ends that. */
export function servePeers(core: FleetCore): () => void {
  // Without a bridge all of these are undefined, which is why the subscriptions below use optional
  // calls.
  const { fleetServePeers, onFleetPeerRequest, onFleetPeerGone, onFleetDoorChange, fleetDoorState } = getShellBridge() ?? {};
  if (!fleetServePeers) return () => {};
  let welcome: readonly string[] = [];
  // Gives the first door change something to compare with. If this call fails the list stays
  // empty, and the first change then sends nobody away.
  void fleetDoorState?.().then(({ devices }) => (welcome = devices.map(({ id }) => id)), () => {});
  const stops = [
    onFleetDoorChange?.(({ devices }) => {
      const before = welcome;
      welcome = devices.map(({ id }) => id);
      // Only ids that vanished count: going from laptop and phone to laptop alone yields phone,
      // while a newly added device ends nothing.
      const sentAway = before.filter((id) => !welcome.includes(id));
      if (sentAway.length > 0) endWorkOf(core, sentAway);
    }),
    onFleetPeerRequest?.((request) => void answer(core, request)),
    onFleetPeerGone?.(({ requestId }) => {
      // Prompts never get an entry in hangUps, so they hear of it through noteGone. For a request
      // that was already answered the map has no entry, and the abort does nothing.
      noteGone(requestId);
      hangUps.get(requestId)?.abort();
    }),
  ];
  const chosenModel = () => localModelHost.resolveSessionResidentModel();
  let told = "";
  const serve = () => {
    // Remembers the model announced last. The host's subscription below compares with it, so that
    // its other changes cause no new announcement.
    told = chosenModel();
    const contextTokens = localModelHost.resolveOptimalLocalNumCtx(told);
    // With no model name the spread adds nothing, and the other side gets no localModel at all
    // instead of one with an empty name.
    void fleetServePeers({ isServing: true, ...(told && { localModel: { name: told, contextTokens } }) }).catch(() => {});
  };
  serve();
  stops.push(localModelHost.subscribe(() => chosenModel() !== told && serve()));
  // A host that was started anew knows of no window.
  const connection = getShellConnection()?.status;
  stops.push(connection?.subscribe(() => connection.getState() === "connected" && serve()));
  // The subscriptions end first, so that no model change or reconnect can announce serving again
  // after the door was told to stop.
  return () => {
    for (const stop of stops) stop?.();
    void fleetServePeers({ isServing: false }).catch(() => {});
  };
}

/** Whoever is sent away stops working here. */
function endWorkOf(core: FleetCore, deviceIds: readonly string[]): void {
  // A prompt can run without any session, so removing the sessions alone would leave it working.
  stopPromptsOf((id) => deviceIds.includes(id));
  // Compares peerId, the id under which the door knows the device, and not controllerDeviceId,
  // which the device tells about itself.
  core.update((state) => ({ incomingRemoteSessions: state.incomingRemoteSessions.filter(({ peerId = "" }) => !deviceIds.includes(peerId)) }));
}

async function answer(core: FleetCore, request: PeerRequest): Promise<void> {
  const { requestId, path } = request;
  // takePrompt sends its own answers, so nothing is sent or registered here. It is reached before
  // the first await, which means a prompt begins in the same turn in which the request came.
  if (path === "execute-prompt") return takePrompt(request);
  const hangUp = new AbortController();
  hangUps.set(requestId, hangUp);
  // Every handler is async, so a body that fails its schema becomes a rejection and ends here as
  // an ordinary refusal. A handler that threw synchronously would skip this catch, leave its
  // controller in the map and the device without an answer.
  const part = await answerTo[path](core, request, hangUp.signal).catch((error: unknown) => ({ ok: false, error: reasonOf(error) }));
  hangUps.delete(requestId);
  await getShellBridge()?.fleetAnswerPeer?.({ requestId, part, isLast: true }).catch(() => {});
}

/** One device could take another one's place, and get what the owner writes to that. Only where the known one had sent this studio away, it may let it in anew. */
async function mayLetIn({ peers, getState }: FleetCore, id: string, endpoint: string): Promise<boolean> {
  const { activeDaraVorDevices, masterAccount } = getState();
  if (id === masterAccount.deviceId) return false;
  // An id without a kept token belongs to nobody yet, so there is no place to take.
  if (!peers.tokenOf(id)) return true;
  // Id and endpoint must both match the list. A known id that comes with another endpoint is
  // refused without asking anyone.
  const isAtHome = activeDaraVorDevices.some((device) => device.id === id && device.endpoint === endpoint);
  // The studio at the known endpoint is asked itself. Only "removed" lets it in anew; "there",
  // "silent" or no bridge all count as no.
  return isAtHome && (await getShellBridge()?.fleetFindPeerAt?.({ id, address: endpoint })) === "removed";
}

const notAtWork = { ok: false, error: "Begin to work on this computer first." };

/** Only then a banner tells here who looks on and decides, and the owner can take his computer back. */
function worksHere({ getState }: FleetCore, device: PeerRequest["device"]): boolean {
  // Matches the id the door gives, so a device can't pass by naming another id in its session.
  return getState().incomingRemoteSessions.some(({ peerId }) => peerId === device.id);
}

async function answerAtDesk(core: FleetCore, { path, device, body }: PeerRequest): Promise<object> {
  return worksHere(core, device) ? askMissionDesk(path, body) : notAtWork;
}

/** With the owner's own words, and not with what the model has read beside them. */
function shownIn(message: ChatMessage): string {
  return message.role === "user" ? (message.displayLabel ?? saidIn(message)) : message.content;
}

/** The signal ends when the device hangs up. */
type Answer = (core: FleetCore, request: PeerRequest, signal: AbortSignal) => Promise<object>;

/**
 * The Record type makes the compiler demand a handler for each path except execute-prompt, so a
 * new path in the protocol can't be forgotten here.
 */
const answerTo: Record<Exclude<PeerPath, "execute-prompt">, Answer> = {
  async "remote-session"(core, { body, device }) {
    const { action, sessionId, controllerDeviceId, controllerOs, controllerEndpoint, rejectedByDeviceId } = sessionSignalSchema.parse(body);
    const { manager } = core;
    if (action === "start") {
      // The name is the one under which the owner has let it in.
      const isAccepted = manager.applyIncomingRemoteSessionStart({
        sessionId, peerId: device.id, controllerDeviceId, controllerDeviceName: device.name, controllerOs, controllerEndpoint, startedAt: Date.now(),
      });
      const { activeBotId, activeBotName, activeBotIcon } = core.getState().masterAccount;
      // A refused start is still ok: true, because the request itself was understood. The caller
      // has to look at isRefused.
      return isAccepted ? { ok: true, activeBotId, activeBotName, activeBotIcon } : { ok: true, isRefused: true };
    }
    if (action === "end") manager.applyIncomingRemoteSessionEnd(device.name, { sessionId, controllerDeviceId });
    // Here it may be known by another id than at its own door.
    else manager.applyRemoteSessionRejectedByTarget(rejectedByDeviceId ?? device.id, device.name, sessionId);
    return { ok: true };
  },

  async "session-over"(core, { device, body }, signal) {
    const { sessionId } = sessionOverRequestSchema.parse(body);
    // The answer stays open until the session is over, and the signal ends the wait when the
    // device hangs up first.
    return { ok: true, isRefused: await waitForEnd(core, { sessionId, peerId: device.id }, signal) };
  },

  async "remote-chat"(core, { device }) {
    const { sessions, activeSessionId } = chatStore.getState();
    const chats = sessions.filter(({ id }) => id.startsWith(chatOfDevice(device.id)));
    // While it works here, the device sees the chat that is on the screen. Otherwise, or when no
    // chat is active, it gets the one of its own chats that was updated last.
    const onScreen = worksHere(core, device) ? sessions.find(({ id }) => id === activeSessionId) : undefined;
    const chat = await openChat(onScreen ?? chats.toSorted((a, b) => b.updatedAt - a.updatedAt)[0]);
    // Keeps the newest ones: of 75 messages the last 60 remain, still oldest first. Without a chat
    // the list is empty.
    const messages = chat?.messages.slice(-mostMessages) ?? [];
    return { ok: true, messages: messages.map((message) => ({ id: message.id, role: message.role, content: shownIn(message), timestamp: message.timestamp })) };
  },

  async "remote-bot-config"(_core, { method, body }) {
    const bot = botManager.getActiveBot();
    const { geminiVoice, ttsEngine } = currentSettings.getState();
    // GET reads the settings, and any other method falls through to saving them.
    if (method === "GET") {
      return { ok: true, config: { activeBotId: bot?.id, activeBotName: bot?.name, activeBotIcon: bot?.icon, facePresetId: bot?.facePresetId, geminiVoice, ttsEngine } };
    }
    const { config } = savedConfigSchema.parse(body);
    // Comes before anything is changed, so a request with an unknown bot leaves the voice settings
    // alone too.
    if (config.activeBotId && !botManager.getState().bots.some(({ id }) => id === config.activeBotId)) return { ok: false, error: "This computer doesn't have that bot." };
    if (config.activeBotId) await botManager.selectBot(config.activeBotId, undefined, true);
    // Takes over only the fields that were sent with a value. A request with just ttsEngine leaves
    // geminiVoice as it was, and one with neither writes no settings.
    const voice = { ...(config.geminiVoice && { geminiVoice: config.geminiVoice }), ...(config.ttsEngine && { ttsEngine: config.ttsEngine }) };
    if (Object.keys(voice).length > 0) await updateSettings((settings) => ({ ...settings, ...voice }));
    return { ok: true };
  },

  async screen(core, { device }) {
    if (!worksHere(core, device)) return notAtWork;
    const taken = await getShellBridge()?.fleetTakeScreen?.();
    // A refusal by the shell goes out as it is, with its own reason. The text here is only for
    // when there is no shell to ask.
    if (!taken?.ok) return taken ?? { ok: false, error: "This computer shows no screen." };
    // Loaded on demand, so the image code isn't pulled in until a device first asks for the
    // screen.
    const { compressImageToWebp } = await import("#models/home-base/compress-image.ts");
    return { ok: true, dataUrl: (await compressImageToWebp(taken.dataUrl, { maxEdge: longestScreenEdge })).dataUrl };
  },

  async "spoken-reply"(_core, { body }) {
    const dataUrl = await botVoiceEngine.synthesizeRemoteVoiceReplyDataUrl(spokenReplyRequestSchema.parse(body).text, currentSettings.getState());
    return dataUrl ? { ok: true, dataUrl } : { ok: false, error: "This computer has no voice for it." };
  },

  async "stop-prompt"(_core, { device, body }) {
    stopPrompt(device, promptStopSchema.parse(body).promptId);
    return { ok: true };
  },

  async "answer-question"(core, { device, body }) {
    const { questionId, isApproved } = questionAnswerSchema.parse(body);
    // What it hasn't asked for itself, it answers only while it is at work here.
    const isAnswered = answerQuestion(device, questionId, isApproved) || (worksHere(core, device) && answerOpenQuestion(questionId, isApproved));
    return isAnswered ? { ok: true } : { ok: false, error: "The question is over." };
  },

  async "open-question"(core, { device, body }, signal) {
    if (!worksHere(core, device)) return notAtWork;
    // The device names the question it already shows, and the answer waits for a different one.
    // That way it needn't ask in short intervals.
    return { ok: true, question: await waitForOther(device.id, openQuestionRequestSchema.parse(body).shown, signal) };
  },

  async "chat-news"(core, { device, body }) {
    if (!worksHere(core, device)) return notAtWork;
    const asked = chatNewsRequestSchema.parse(body);
    return { ok: true, chats: await tellChatNews(device.id, asked), changes: tellListChanges(device.id, asked) };
  },

  mission: answerAtDesk,
  "waiting-plan": answerAtDesk,
  "page-picture": answerAtDesk,
  "work-picture": answerAtDesk,
  "owners-decision": answerAtDesk,
  "saved-file": answerAtDesk,
  "bots-app": answerAtDesk,

  async "let-in"(core, { device, body }) {
    const { endpoint, token, deviceId: id, os } = doorKeySchema.parse(body);
    if (!mayGetToken(endpoint)) return { ok: false, error: "This address is outside the network." };
    // The key carries no version or build time, so these stay blank. URL.parse gives null instead
    // of throwing, and an endpoint it can't read leaves ip empty.
    const studio: FleetDevice = {
      id, name: device.name, os, appVersion: "", buildTimestamp: 0, ip: URL.parse(endpoint)?.hostname ?? "", endpoint, isThisDevice: false, status: "online",
    };
    if (!(await mayLetIn(core, id, endpoint))) return { ok: false, error: alreadyLetIn };
    // Kept before the device appears in the list. If keeping fails, the error becomes the answer
    // and the list stays unchanged.
    await core.peers.keep({ device: studio, token });
    // Filters out the old entry first, so that a studio let in anew appears once.
    core.update((state) => ({ activeDaraVorDevices: [...state.activeDaraVorDevices.filter((known) => known.id !== id), studio] }));
    return { ok: true };
  },
};
