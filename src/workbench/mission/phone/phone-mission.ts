import { z } from "zod";
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import type { AtlasModuleCard } from "../../atlas/atlas-modules.ts";

const text = z.string();
const number = z.number();
const figure = number.optional().catch(undefined);

const moduleSchema: z.ZodType<AtlasModuleCard> = z.object({
  id: text, title: text, route: text, status: z.enum(["complete_tested", "needs_testing", "partially_coded", "planning"]).catch("partially_coded"),
  progressPct: number, fileCount: number, subCount: number, domainZone: text, hasRuntimeFault: z.boolean(),
  assignedBotName: text.optional().transform((name) => name), files: z.array(text), planSummary: text,
});

const botSchema = z.object({
  id: text, name: text, icon: text, category: text, shortDescription: text, facePresetId: text.optional(),
  /** What it is doing. */
  step: text.optional(),
  percent: number, isWorking: z.boolean(),
  /** It stands in the list of bots there. */
  pinnedToSidebar: z.boolean().optional(),
});
export type PhoneBot = z.infer<typeof botSchema>;

const planKeySchema = z.object({ planId: text, companyEntityId: text, version: number });
const planSchema = planKeySchema.extend({
  title: text, bullets: z.array(text), totalSteps: number,
  /** What the computer has answered to his wish for a change, where it has written no other version for that. */
  reply: text.catch(""),
});
export type PhonePlan = z.infer<typeof planSchema>;

const releaseSchema = z.object({
  /** Another one once its files have changed. */
  id: text,
  projectName: text,
  /** Where it goes; "" where the coding program knows it alone. */
  address: text,
  /** What the checks say. */
  standing: text,
  isBlocked: z.boolean(),
  /** It is the project whose places the phone shows. */
  isOnScreen: z.boolean(),
});
export type WaitingRelease = z.infer<typeof releaseSchema>;

const heartbeatSchema: z.ZodType<Pick<HeartbeatSample, "cpuPct" | "ramUsedMb" | "ramTotalMb" | "gpuAvailable" | "gpuName" | "gpuTempC" | "vramUsedPct">> = z.object({
  cpuPct: figure, ramUsedMb: figure, ramTotalMb: figure, gpuAvailable: z.boolean().optional().catch(undefined), gpuName: text.optional().catch(undefined), gpuTempC: figure, vramUsedPct: figure,
});

const chatOfHomeSchema = z.object({ id: text, title: text, botId: text });
/** A chat of the computer, by its id there. */
export type ChatOfHome = z.infer<typeof chatOfHomeSchema>;
const listedChatSchema = chatOfHomeSchema.extend({ companyName: text, updatedAt: number });
export type ListedChatOfHome = z.infer<typeof listedChatSchema>;

const missionSchema = z.object({
  /** The project whose places he sees here; "" for none. */
  projectName: text,
  projectId: text.catch(""),
  /** Those for which he can ask for something. */
  projects: z.array(z.object({ id: text, name: text })).catch([]),
  /** What he has left open there; "" for none. */
  openProjectId: text.catch(""),
  /** The project of each chat that he can go on with here, by the chat's id there; "" for none. */
  chatProjects: z.record(text, text).catch({}),
  /** What he has begun at the computer itself, the latest first. */
  chats: z.array(listedChatSchema).catch([]),
  modules: z.array(moduleSchema),
  changes: z.array(z.object({ filePath: text, additions: number, deletions: number })),
  doneSteps: number,
  totalSteps: number,
  /** What the studio does at the moment, and in which chat. */
  atWork: z.object({ chatId: text.catch(""), chat: text, step: text }).nullable(),
  /** The chats whose prompts wait for that to end, in their order. */
  waitingChats: z.array(text).catch([]),
  /** The address of the page in which the phone's own task is at work, or has left off; "" for none. */
  pageOfWork: text.catch(""),
  bots: z.array(botSchema),
  activeBotId: text,
  /** On which nothing is done before his yes. */
  plans: z.array(planSchema),
  /** The others, to read. */
  otherPlans: z.array(planSchema).catch([]),
  releases: z.array(releaseSchema),
  /** What is being put online, in words; "" for nothing. */
  goesOnline: text.catch(""),
});
/** What a phone shows of the computer that works for it, and nothing else of that. */
export type PhoneMission = z.infer<typeof missionSchema>;

export const missionRequestSchema = z.object({
  /** The stamp of what the phone has already. */
  known: text,
  /** The studio's page stands in the phone's own app. */
  isInApp: z.boolean().catch(false),
  /** For which he has begun a chat on the phone, in which he has yet to write; "" for none. */
  projectId: text.catch(""),
});
export const missionAnswerSchema = z.object({
  ok: z.literal(true), stamp: text,
  /** Missing where nothing has changed. */
  mission: missionSchema.optional(),
  heartbeat: heartbeatSchema.nullable(),
  /** Where that app registers for news. Behind the link's "#" stands its key. */
  relay: z.object({ pairUrl: text, roomId: text }).nullable().catch(null),
});

export const planRequestSchema = planKeySchema;
export const planAnswerSchema = z.object({ ok: z.literal(true), markdown: text });

export const pictureRequestSchema = z.object({
  /** Of the project's own app. */
  route: text.max(300),
  /** Of the tested version that is meant, which may be another project's than the one on screen; "" for that. */
  releaseId: text,
  /** The project that this phone shows: another device may show another one. */
  projectId: text.default(""),
});
export type ShownPage = Omit<z.infer<typeof pictureRequestSchema>, "projectId">;
export const pictureAnswerSchema = z.object({
  ok: z.literal(true), picture: z.object({ dataUrl: text.startsWith("data:image/"), width: number, height: number }),
});

export const workPictureAnswerSchema = z.object({
  ok: z.literal(true),
  /** The page of the phone's own task, and what that is called. Null where none is open for it. */
  picture: z.object({ dataUrl: text.startsWith("data:image/"), chat: text }).nullable(),
});

export const savedFileRequestSchema = z.object({
  /** As the phone calls it. */
  chatId: text,
  name: text,
});
export type SavedFileOfChat = z.infer<typeof savedFileRequestSchema>;
export const savedFileAnswerSchema = z.object({ ok: z.literal(true), dataUrl: text.startsWith("data:") });

export const appRequestSchema = z.object({
  url: text,
  /** What the owner has done in the app; without it, the page is asked for. */
  change: z.looseObject({ type: z.enum(["DARAVOR_DB_UPSERT_RECORD", "DARAVOR_DB_DELETE_RECORD", "DARAVOR_DB_SET_STATE"]) }).optional(),
  /** It holds what others may have written. */
  hasReadOutside: z.boolean().catch(true),
});
export type AppRequest = z.infer<typeof appRequestSchema>;
export const appAnswerSchema = z.object({ ok: z.literal(true), html: text });

export const decisionSchema = z.discriminatedUnion("about", [
  z.object({ about: z.literal("plan"), plan: planKeySchema }),
  z.object({
    about: z.literal("plan-change"), plan: planKeySchema,
    /** As he has typed it. */
    wish: text.trim().min(1).max(4000),
  }),
  z.object({ about: z.literal("plan-step"), plan: planKeySchema, /** Among the steps of its text. */ position: number }),
  z.object({
    about: z.literal("release"), releaseId: text,
    /** How he has said yes. */
    note: text.max(300), receipt: text.max(300),
    /** The phone's browser itself says that a hand has pressed the button. */
    isOwnersHand: z.boolean(),
  }),
  z.object({
    about: z.literal("secret"),
    /** The vault is the computer's, and a page that asks for it is open there. */
    secret: z.object({ mode: z.enum(["api_key", "login"]), url: text, siteName: text, envKey: text, username: text, secret: text.min(1) }),
    isForNow: z.boolean(),
    /** He has said that the site wants no user name. */
    isNameless: z.boolean().catch(false),
    /** The phone's chat in which he has given it. */
    chatId: text.catch(""),
  }),
  z.object({ about: z.literal("chat-list"), /** As the phone calls it. */ chatId: text.min(1), title: text.optional(), isDeleted: z.boolean() }),
  z.object({ about: z.literal("code"), /** Some paste the whole message that brought it. */ code: text.trim().min(1).max(2000), /** As the phone calls it. */ chatId: text.optional() }),
]);
/** The owner's word, given on his phone. */
export type PhoneDecision = z.infer<typeof decisionSchema>;
export const decisionAnswerSchema = z.object({
  ok: z.literal(true),
  /** What follows from it. */
  message: text,
  /** Where that happens. */
  chat: chatOfHomeSchema.optional().catch(undefined),
  /** Of a secret or a code: what the assistant reads of it, and whether the site still asks for something. */
  note: text.catch(""), needsOwner: z.boolean().catch(false), isIn: z.boolean().catch(true),
  /** The variable that a key got at home, where the vault is. */
  envKey: text.catch(""),
});
export type DecisionAnswer = z.infer<typeof decisionAnswerSchema>;
