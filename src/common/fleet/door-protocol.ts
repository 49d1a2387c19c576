import { z } from "zod";
import { approvalCardSchema } from "../guards/approvals/approval-card.ts";
import { planSummarySchema } from "#common/plans/plan-record.ts";

export { doorTokenHeader, pairPagePath } from "./door-names.ts";

/*
 * How the owner's devices talk with each other. Each studio has a second door, on the local network: closed until he opens it,
 * and without the page's own socket, the vault or any file behind it.
 */

/** The same on every computer, so that devices find each other. */
export const doorPort = 47821;

export const infoPath = "/api/fleet/info";
export const pairPath = "/api/fleet/pair";
/** Where a studio and a device find out whether both know the code, before either believes the other. */
export const meetPath = "/api/fleet/meet";
/** Whoever knows a device's token can show it here without telling it. */
export const provePath = "/api/fleet/prove";
export const gpuHealthPath = "/api/fleet/gpu-health";
export const gpuInferPath = "/api/fleet/gpu-infer";
export const headlessFetchPath = "/api/bridge/headless-fetch";
export const voiceSynthesizePath = "/api/bridge/voice-synthesize";

/** What only the studio's own page can answer: path behind "/api/fleet/" → how it is asked. */
export const peerPaths = {
  "remote-session": ["POST"],
  /** Answered as soon as a session is over. */
  "session-over": ["POST"],
  "remote-chat": ["GET"],
  "remote-bot-config": ["GET", "POST"],
  screen: ["GET"],
  "execute-prompt": ["POST"],
  "stop-prompt": ["POST"],
  "answer-question": ["POST"],
  /** Answered as soon as the studio asks its owner something else than the device shows him. */
  "open-question": ["POST"],
  /** A studio that was let in lets this one in as well. */
  "let-in": ["POST"],
  "spoken-reply": ["POST"],
  /** What has been said in the device's chats since it has asked last. */
  "chat-news": ["POST"],
  /** How far the work at home is, and what waits for the owner's yes. */
  mission: ["POST"],
  "waiting-plan": ["POST"],
  "page-picture": ["POST"],
  /** The page in which the device's own task is at work. */
  "work-picture": ["POST"],
  "owners-decision": ["POST"],
  /** A file that a task in one of the device's chats has saved. */
  "saved-file": ["POST"],
  /** What a bot's app holds, or what the owner has changed in it. */
  "bots-app": ["POST"],
} as const satisfies Record<string, readonly ("GET" | "POST")[]>;
export type PeerPath = keyof typeof peerPaths;
export const doorPathOf = (path: PeerPath): string => `/api/fleet/${path}`;

const text = z.string();
const optionalText = z.string().optional().catch(undefined);

/** What a studio tells anybody who asks at its door: nothing of its owner. */
export const doorInfoSchema = z.object({
  deviceId: text, deviceName: text, os: text, version: text, buildTimestamp: z.coerce.number().catch(0), ip: optionalText, tunnelUrl: optionalText,
  activeBotId: optionalText, activeBotName: optionalText, activeBotIcon: optionalText,
});
export type DoorInfo = z.infer<typeof doorInfoSchema>;

export const proofSchema = z.object({ proof: text.length(64) });
export const proofRequestSchema = proofSchema.extend({ nonce: text.min(16).max(64) });
export type ProofRequest = z.infer<typeof proofRequestSchema>;

export const meetRequestSchema = z.object({ publicKey: text.regex(/^[\da-f]{512}$/) });
export type MeetRequest = z.infer<typeof meetRequestSchema>;
export const meetAnswerSchema = meetRequestSchema.extend(proofSchema.shape);
export type MeetAnswer = z.infer<typeof meetAnswerSchema>;

/** A device shows that the owner has read the code from the studio's screen. */
export const pairRequestSchema = z.object({
  /** The long secret of the picture, the six digits, or what a meeting has proved. */
  secret: text.max(100),
  deviceName: text.max(80).catch(""),
  /** By which the studio knew it before: its chats there belong to that. */
  formerId: text.regex(/^prog_\w{1,40}$/).optional().catch(undefined),
});
export type PairRequest = z.infer<typeof pairRequestSchema>;
export const pairAnswerSchema = z.object({
  /** As the studio knows the device from now on. */
  deviceId: text, deviceName: text, token: text, studio: doorInfoSchema, lanUrls: z.array(text), tailscaleUrls: z.array(text), tunnelUrl: text.nullable(),
});
export type PairAnswer = z.infer<typeof pairAnswerSchema>;

export const inferRequestSchema = z.object({
  messages: z.array(z.object({ role: z.enum(["system", "user", "assistant"]), content: text, images: z.array(text).optional() })).min(1),
  priority: z.enum(["P0", "P1"]).catch("P0"),
  maxTokens: z.number().int().positive().max(32_768).catch(2048),
});

export const spokenReplyRequestSchema = z.object({ text: text.min(1).max(1000) });
export const spokenReplySchema = z.object({ ok: z.literal(true), dataUrl: text.startsWith("data:audio/") });

export const bridgeFetchSchema = z.object({ url: text.max(5000) });
export const bridgeSpeechSchema = z.object({
  text: text.min(1).max(5000),
  emotion: text.catch(""),
  /** How the computer's own voice says it. */
  local: z.object({ text: text.min(1).max(5000), voice: text, speed: z.number(), isWhisper: z.boolean() }).optional().catch(undefined),
});

export const sessionSignalSchema = z.object({
  action: z.enum(["start", "end", "reject"]),
  sessionId: text,
  controllerDeviceId: text,
  controllerDeviceName: text,
  controllerOs: text,
  controllerEndpoint: optionalText,
  rejectedByDeviceId: optionalText,
  rejectedByDeviceName: optionalText,
});
export type RemoteSessionSignal = z.infer<typeof sessionSignalSchema>;

/** What a session's start is answered with: the bot that is active there. */
export const sessionAnswerSchema = z.object({
  activeBotId: optionalText, activeBotName: optionalText, activeBotIcon: optionalText,
  /** The owner has taken this computer back. */
  isRefused: z.boolean().optional().catch(undefined),
});
export const sessionOverRequestSchema = z.object({ sessionId: text });
export const sessionOverSchema = z.object({ ok: z.literal(true), isRefused: z.boolean() });

/** Where a studio's door stands, and what opens it for the one that gets this. */
export const doorKeySchema = z.object({ endpoint: text, token: text, deviceId: text, deviceName: text, os: text });
export type DoorKey = z.infer<typeof doorKeySchema>;

/** A file, without what only the sending device can open. */
export const sentFileSchema = z.object({
  id: text, name: text, mimeType: text, kind: z.enum(["image", "audio", "video", "pdf", "text"]), sizeBytes: z.number(),
  dataUrl: optionalText, extractedText: optionalText, keyframes: z.array(text).optional(), durationSec: z.number().optional(),
});
export const largestPrompt = 24_000_000;

export const promptRequestSchema = z.object({
  /** The sender's: by it he stops the prompt, and comes back to it after the connection broke off. */
  promptId: text.min(1).max(80),
  /** It was taken already: never begun anew. */
  isResumed: z.boolean().optional(),
  /** The chat there: each has one of its own here. */
  chatId: text.max(80).optional(),
  /** What a new chat is for; "" for no project, and without it what is open there. */
  projectId: text.optional(),
  prompt: text.min(1),
  /** What of it he has typed. Others may have written the rest, such as the text of a card or of a page. */
  ownersWords: text.optional(),
  /** The passages of these that he has pasted: others may have written them as well. */
  pasted: z.array(text).optional(),
  botId: text.optional(),
  attachments: z.array(sentFileSchema).optional(),
  /** Nothing may be changed for it. */
  isPlanOnly: z.boolean().optional(),
  /** The owner wants to be asked before each step. */
  asksFirst: z.boolean().optional(),
});
export type PromptRequest = z.infer<typeof promptRequestSchema>;
export const promptStopSchema = z.object({ promptId: text });
export const questionAnswerSchema = z.object({ questionId: text, isApproved: z.boolean() });

/** A step's card, whose page the step acts in, and the title of the chat that it belongs to, where the device has another one before it. */
const askedThereSchema = z.object({ card: approvalCardSchema, site: text, chat: optionalText });
export type AskedThere = z.infer<typeof askedThereSchema>;

const openQuestionSchema = z.object({
  questionId: text, text,
  /** How the owner reads it; older studios send the text alone. */
  asked: askedThereSchema.optional().catch(undefined),
});
export type OpenQuestion = z.infer<typeof openQuestionSchema>;
/** `shown`: the question that the device has on screen, "" for none. */
export const openQuestionRequestSchema = z.object({ shown: text });
export const openQuestionAnswerSchema = z.object({ ok: z.literal(true), question: openQuestionSchema.nullable() });

/** They stand beside the reply, to be read. */
export const plansOfReplySchema = z.array(planSummarySchema).optional().catch(undefined);

/**
 * A prompt's answer comes as lines of JSON: questions as they arise, then the end. The work goes on when the line breaks, as a phone's does when
 * its screen locks.
 */
export const promptLineSchema = z.discriminatedUnion("type", [
  openQuestionSchema.extend({ type: z.literal("question") }),
  /** It was answered at the computer itself, or its step has ended. */
  z.object({ type: z.literal("question-over"), questionId: text }),
  z.object({ type: z.literal("done"), reply: text, plans: plansOfReplySchema }),
  z.object({ type: z.literal("failed"), error: text }),
]);
export type PromptLine = z.infer<typeof promptLineSchema>;
