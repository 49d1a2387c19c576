import { z } from "zod";
import { botCopiesSchema } from "#common/bots/bot-copies.ts";
import { botDbChangesSchema } from "#common/bots/bot-database.ts";
import { faceBundleSchema } from "#common/bots/face-bundle.ts";
import { approvalCardSchema } from "#common/guards/approvals/approval-card.ts";
import { createId } from "#common/ids.ts";
import { chatChangeSchema } from "#common/operations/chat-archive-operations.ts";
import { savedPlanSchema } from "#common/operations/plan-operations.ts";
import { ideaCardSchema } from "#common/operations/idea-operations.ts";
import { ownersStoreNewsSchema } from "#common/operations/owners-store-operations.ts";
import { deadRouteSchema, swarmMessageSchema } from "#common/operations/shared-memory-operations.ts";
import { planSummarySchema } from "#common/plans/plan-record.ts";
import { getShellBridge } from "../shell/shell-bridge.ts";
import { getBrowserId } from "../storage/copy-with-host.ts";

/**
 * Every message that windows send each other, by channel. What the host keeps for the owner concerns all his browsers; the
 * rest stays in the one whose loudspeaker, main window or stored list it is about.
 */
const channels = {
  vyra_swarm_bus: {
    reach: "browser",
    schema: z.discriminatedUnion("type", [
      z.object({ type: z.literal("swarm:bridge-message"), payload: swarmMessageSchema }),
      z.object({
        type: z.enum(["swarm:voice-speaking-start", "swarm:voice-speaking-end"]),
        botId: z.string(),
        windowId: z.string(),
        timestamp: z.number(),
        /** Somebody wanted silence: nobody else is to begin now. */
        isStopped: z.boolean().optional(),
      }),
    ]),
  },
  /** Pages that are gone, as another browser has found. */
  daravor_dead_routes: { reach: "browser", schema: deadRouteSchema },
  /** What coding programs want to say, and who shall be silent. One window hears them for all browsers. */
  daravor_platform_persona: {
    reach: "all browsers",
    schema: z.discriminatedUnion("type", [
      z.object({
        type: z.literal("attention_alert"),
        platformId: z.string(),
        windowId: z.string(),
        reason: z.enum(["needs_approval", "finished"]),
        previewText: z.string(),
        spokenText: z.string(),
      }),
      z.object({ type: z.enum(["attention_cleared", "stop_speech"]), platformId: z.string(), windowId: z.string() }),
    ]),
  },
  daravor_workspace_bridge: {
    reach: "browser",
    schema: z.discriminatedUnion("type", [
      /** For the main window's chat. */
      z.object({
        type: z.literal("daravor_workspace_prompt"),
        prompt: z.string(),
        /** What of it the owner has typed or chosen himself. */
        ownersWords: z.string().optional(),
        /** What he has pasted into that. */
        pastes: z.array(z.string()).optional(),
        hasTyped: z.boolean().optional(),
        label: z.string().optional(),
        isAboutWholeProject: z.boolean().optional(),
        /** Of what the panel shows. The main window may have another company's chat on screen. */
        projectPath: z.string().optional(),
      }),
    ]),
  },
  /** The host tells which bots another browser has changed, and which are gone. */
  daravor_bots: { reach: "all browsers", schema: botCopiesSchema },
  /** What a window has changed in the bots' database. The newer version of each entry counts. */
  daravor_bot_db: {
    reach: "all browsers",
    schema: z.object({ from: z.string(), changes: botDbChangesSchema }),
  },
  /** A bot's face has changed, or speaks in another window. */
  daravor_companion_sync: {
    reach: "browser",
    schema: z.discriminatedUnion("type", [
      z.object({
        type: z.literal("COMPANION_AVATAR_RELOAD"), botId: z.string(), neutralUrl: z.string(), frames: faceBundleSchema.optional(), ts: z.number(),
      }),
      z.object({
        type: z.literal("COMPANION_VOICE_SYNC"), botId: z.string(), voiceState: z.unknown(), activeVoiceMode: z.string(),
        speakingLevel: z.number(), mouthOpenY: z.number(), mouthFormX: z.number(), pitchAccent: z.number(),
        lookX: z.number(), lookY: z.number(), headRoll: z.number(),
      }),
    ]),
  },
  /** A window has changed an idea, or deleted it: then there is no card. */
  daravor_ideas: {
    reach: "all browsers",
    schema: z.object({ from: z.string(), cwd: z.string(), scope: z.enum(["project", "global"]), id: z.string(), card: ideaCardSchema.optional() }),
  },
  /** What the overlay over a live stream is to show. */
  daravor_obs_overlay: { reach: "browser", schema: z.looseObject({ type: z.string() }) },
  /** Which windows draw a stage of their own, and before what a bot stands there. */
  daravor_avatar_stage: {
    reach: "browser",
    schema: z.discriminatedUnion("type", [
      z.object({ type: z.literal("SECONDARY_STAGE_CLAIM"), stageId: z.string(), focused: z.boolean(), speaking: z.boolean() }),
      z.object({ type: z.literal("SECONDARY_STAGE_RELEASE"), stageId: z.string() }),
      z.object({ type: z.literal("STAGE_PRESET_CHANGED"), botId: z.string(), preset: z.string() }),
    ]),
  },
  /** What the main window works at, for mission control in a window of its own. */
  daravor_mission: {
    reach: "browser",
    schema: z.discriminatedUnion("type", [
      z.object({
        type: z.literal("at_work"),
        pageUrl: z.string(),
        context: z.object({
          sessionCost: z.object({ sessionUsd: z.number(), activeModel: z.string() }),
          swarmBots: z.array(z.object({ name: z.string(), status: z.string(), activeSection: z.string().optional(), progressPct: z.number() })),
        }).nullable(),
      }),
      /** A window that has opened since. */
      z.object({ type: z.literal("opened") }),
    ]),
  },
  /** What a window has saved of the chats. */
  daravor_chats: { reach: "all browsers", schema: z.object({ from: z.string(), changes: z.array(chatChangeSchema) }) },
  /** A window has saved a plan, or removed it. */
  daravor_plans: {
    reach: "all browsers",
    schema: z.discriminatedUnion("type", [
      z.object({ type: z.literal("plan_upsert"), from: z.string(), summary: planSummarySchema, saved: savedPlanSchema }),
      z.object({ type: z.literal("plan_remove"), from: z.string(), planId: z.string(), companyEntityId: z.string() }),
    ]),
  },
  /** What a review has streamed into a window so far. Each browser has its own list of reviews. */
  daravor_architect_reviews: {
    reach: "browser",
    schema: z.object({ from: z.string(), reviewId: z.string(), text: z.string(), thoughts: z.string() }),
  },
  /** The host has lost something of the owner's, or a window has dismissed what it told of that. */
  daravor_data_notice: { reach: "all browsers", schema: z.literal("changed") },
  /** What a crash cut off goes on in a window, or never shall. */
  daravor_cut_off_task: { reach: "all browsers", schema: z.object({ sessionId: z.string(), originalPrompt: z.string() }) },
  /** What a window's task asks the owner, for every other one that shows its chat. */
  daravor_approval: {
    reach: "all browsers",
    schema: z.discriminatedUnion("type", [
      z.object({ type: z.literal("asked"), id: z.string(), sessionId: z.string(), tool: z.string(), site: z.string(), text: z.string(), reason: z.string(), card: approvalCardSchema.optional() }),
      z.object({ type: z.literal("answered"), id: z.string(), isApproved: z.boolean() }),
      z.object({ type: z.literal("over"), id: z.string() }),
      /** A window that has opened since. */
      z.object({ type: z.literal("opened") }),
    ]),
  },
  /** The owner types a one-time code in another window than the one whose page has asked for it. */
  daravor_code: {
    reach: "all browsers",
    schema: z.discriminatedUnion("type", [
      z.object({ type: z.literal("typed"), id: z.string(), sessionId: z.string(), code: z.string() }),
      /** The window with that page is at it. */
      z.object({ type: z.literal("taken"), id: z.string() }),
      z.object({ type: z.literal("done"), id: z.string(), ok: z.boolean(), message: z.string() }),
    ]),
  },
  /** The owner stops the window at work in a chat, or there only the chat's own work, or all windows. He may sit at another one. */
  daravor_stop: { reach: "all browsers", schema: z.object({ from: z.string(), sessionId: z.string().optional(), isForChatOnly: z.boolean().optional() }) },
  /** A window finds out whether a message concerns the work of another one in its chat, which waits for that. */
  daravor_unread_message: { reach: "all browsers", schema: z.object({ from: z.string(), id: z.string(), sessionId: z.string(), isRead: z.boolean() }) },
  /** The host tells what other browsers have changed in the owner's part of the page's store. */
  daravor_owners_store: { reach: "all browsers", schema: ownersStoreNewsSchema },
  /** A window has changed what the host keeps of the owner's computers, televisions and callers. */
  daravor_devices: { reach: "all browsers", schema: z.literal("changed") },
  /** A watch is connected with one window. The others reach it by way of that one. */
  daravor_watch: {
    reach: "all browsers",
    schema: z.discriminatedUnion("type", [
      z.object({ type: z.literal("state"), from: z.string(), /** "" once it is gone. */ name: z.string(), heartRate: z.number().optional() }),
      /** A window that has opened since. */
      z.object({ type: z.literal("opened") }),
      z.object({ type: z.literal("order"), id: z.string(), to: z.string(), order: z.enum(["notify", "install"]), title: z.string(), body: z.string() }),
      z.object({ type: z.literal("done"), id: z.string(), ok: z.boolean(), message: z.string() }),
    ]),
  },
  /** A window has saved something in the host's vault. */
  daravor_vault: { reach: "all browsers", schema: z.literal("changed") },
  /** Each browser has its own card, as it has its own project on screen. */
  daravor_visual_card_context: {
    reach: "browser",
    schema: z.object({ type: z.literal("sync_active_card_context"), snapshot: z.unknown(), windowId: z.string() }),
  },
} satisfies Record<string, { reach: "browser" | "all browsers"; schema: z.ZodType }>;

type Channel = keyof typeof channels;
export type BroadcastMessage<Name extends Channel> = z.infer<(typeof channels)[Name]["schema"]>;

/** By this a window knows its own messages. */
export const windowId: string = createId("window", 8);

/** Reaches the listeners of every window that the channel is for, this one included, each once. */
export function sendBroadcast<Name extends Channel>(name: Name, message: BroadcastMessage<Name>): void {
  const channel = new BroadcastChannel(name);
  channel.postMessage(message);
  channel.close();
  if (channels[name].reach === "browser") return;
  // What gets lost with the host, the other browsers fetch when that is back.
  getShellBridge()?.windowBroadcast?.({ browserId: getBrowserId(), channel: name, message }).catch(() => {});
}

/** For many messages a second within this browser: to open a channel for each would cost more than they do. */
export function openBroadcast<Name extends Channel>(name: Name): { send: (message: BroadcastMessage<Name>) => void; close: () => void } {
  const channel = new BroadcastChannel(name);
  return { send: (message) => channel.postMessage(message), close: () => channel.close() };
}

/**
 * Passes over what doesn't fit the channel's schema. `catchUp` is called when the window may have missed messages of other
 * browsers. Gives back what ends the listening.
 */
export function onBroadcast<Name extends Channel>(
  name: Name,
  listener: (message: BroadcastMessage<Name>) => void,
  catchUp: () => void = () => {},
): () => void {
  const schema: z.ZodType = channels[name].schema;
  const receive = (data: unknown) => {
    const message = schema.safeParse(data);
    if (message.success) listener(message.data as BroadcastMessage<Name>);
  };
  const channel = new BroadcastChannel(name);
  channel.onmessage = ({ data }) => receive(data);
  const { onBroadcastElsewhere, onWindowUnknown } = getShellBridge() ?? {};
  const stops = [
    () => channel.close(),
    onBroadcastElsewhere?.((broadcast) => broadcast.channel === name && receive(broadcast.message)),
    onWindowUnknown?.(catchUp),
  ];
  return () => stops.forEach((stop) => stop?.());
}
