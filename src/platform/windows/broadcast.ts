import { z } from "zod";
import { chatChangeSchema } from "#common/operations/chat-archive-operations.ts";
import { savedPlanSchema } from "#common/operations/plan-operations.ts";
import { swarmMessageSchema } from "#common/operations/shared-memory-operations.ts";
import { planSummarySchema } from "#common/plans/plan-record.ts";

/** Every message that windows send each other: channel → schema. */
const messageSchemas = {
  vyra_swarm_bus: z.discriminatedUnion("type", [
    z.object({ type: z.literal("swarm:bridge-message"), payload: swarmMessageSchema }),
    z.object({
      type: z.enum(["swarm:voice-speaking-start", "swarm:voice-speaking-end"]),
      botId: z.string(),
      windowId: z.string(),
      timestamp: z.number(),
    }),
  ]),
  daravor_workspace_bridge: z.discriminatedUnion("type", [
    /** For the main window's chat. */
    z.object({ type: z.literal("daravor_workspace_prompt"), prompt: z.string() }),
  ]),
  /** What a window has saved of the chats. */
  daravor_chats: z.object({ from: z.string(), changes: z.array(chatChangeSchema) }),
  /** A window has saved a plan, or removed it. */
  daravor_plans: z.discriminatedUnion("type", [
    z.object({ type: z.literal("plan_upsert"), from: z.string(), summary: planSummarySchema, saved: savedPlanSchema }),
    z.object({ type: z.literal("plan_remove"), from: z.string(), planId: z.string(), companyEntityId: z.string() }),
  ]),
  /** What a review has streamed into a window so far. */
  daravor_architect_reviews: z.object({ from: z.string(), reviewId: z.string(), text: z.string(), thoughts: z.string() }),
  /** A window has saved something in the host's vault. */
  daravor_vault: z.literal("changed"),
  daravor_visual_card_context: z.discriminatedUnion("type", [
    z.object({ type: z.literal("sync_active_card_context"), snapshot: z.unknown(), windowId: z.string() }),
    z.object({ type: z.literal("clear_active_card_context"), clearedAt: z.number(), windowId: z.string() }),
  ]),
};

type Channel = keyof typeof messageSchemas;
export type BroadcastMessage<Name extends Channel> = z.infer<(typeof messageSchemas)[Name]>;

/** By this a window knows its own messages. */
export const windowId: string = crypto.randomUUID();

/** Reaches the listeners of every window, this one included. */
export function sendBroadcast<Name extends Channel>(name: Name, message: BroadcastMessage<Name>): void {
  const channel = new BroadcastChannel(name);
  channel.postMessage(message);
  channel.close();
}

/** Passes over what doesn't fit the channel's schema. Gives back what ends the listening. */
export function onBroadcast<Name extends Channel>(
  name: Name,
  listener: (message: BroadcastMessage<Name>) => void,
): () => void {
  const schema: z.ZodType = messageSchemas[name];
  const channel = new BroadcastChannel(name);
  channel.onmessage = ({ data }) => {
    const message = schema.safeParse(data);
    if (message.success) listener(message.data as BroadcastMessage<Name>);
  };
  return () => channel.close();
}
