import type { IncomingMessage, ServerResponse } from "node:http";
import { z } from "zod";
import { bridgeMessageSchema, ownersWords, syncedProjectSchema, type BridgeMessage } from "#common/operations/bridge-operations.ts";
import type { Bridge } from "./bridge.ts";
import { isFromStudio } from "./message-store.ts";
import { readBody, tokenOf } from "./programs/program-request.ts";

export const studioBridgePath = "/api/bridge/studio";
/** The token of another studio is good for this door alone, and those of programs aren't. */
export const studioPlatform = "daravor";

/** What one studio's host gets from another one's. */
export const newsSchema = z.object({
  /** Give it back as `since`, and only what comes later is told. */
  change: z.number(),
  messages: z.array(bridgeMessageSchema),
  activeProject: syncedProjectSchema.optional(),
});
export const postedSchema = z.object({ message: bridgeMessageSchema });

/** What only the owner orders at his own computer. */
const ordersOfOwner = new Set(["deploy_to_live", ownersWords]);
export const refusedOrder = 422;
/** Work and questions for the programs here, answers to them, and what takes the studio's own tasks back. */
const taskSchema = bridgeMessageSchema.pick({
  title: true, content: true, url: true, consoleErrors: true, reproductionSteps: true, targetRoutes: true, truthPlanDeviation: true,
  blueprintReference: true, milestoneId: true, targetMilestone: true, targetPlatform: true, inReplyToId: true, projectPath: true,
}).partial().extend({ type: z.enum(["task_directive", "ask_zerudoravoz", "bug_report", "browser_task_result", "chat", "stop_work"]).default("bug_report") });
/** Of what is there already, only that the studio is done with it. */
const closingSchema = z.object({ id: z.string(), status: z.literal("verified") });

/** Lets the studio of another computer give tasks to the programs here, and hear what they say of those. */
export function studioDoor(bridge: Bridge): (request: IncomingMessage, response: ServerResponse) => Promise<void> {
  return async (request, response) => {
    const program = bridge.programs.find(bridge.programs.idOf(tokenOf(request)) ?? "");
    if (program?.platform !== studioPlatform) return void response.writeHead(401).end("This studio doesn't know the token.");
    bridge.programs.greet(program.id)();
    const isItsBusiness = (message: BridgeMessage) => isMeantFor(program.id, message, bridge);
    if (request.method !== "POST") {
      const since = Number(new URL(request.url ?? "", "http://bridge").searchParams.get("since"));
      const { activeProject } = bridge.state();
      return answer(response, { change: bridge.messages.change, messages: bridge.messages.list(since || 0).filter(isItsBusiness), activeProject });
    }
    const body = await readBody(request);
    const known = bridge.messages.find(String(Object(body).id))?.message;
    if (known) {
      const closing = closingSchema.safeParse(body);
      if (!closing.success || !isItsBusiness(known)) return void response.writeHead(refusedOrder).end("This message can't be changed from another studio.");
      return answer(response, { message: bridge.desk.post(closing.data) });
    }
    if (ordersOfOwner.has(Object(body).type)) return void response.writeHead(refusedOrder).end("Only the owner orders this, at this computer.");
    const given = taskSchema.safeParse(body);
    if (!given.success) return void response.writeHead(400).end("This is no message for the bridge.");
    // A folder of the other computer means nothing here.
    const projectPath = given.data.projectPath && bridge.projects.find(given.data.projectPath)?.path;
    answer(response, { message: bridge.desk.post({ ...given.data, projectPath, senderLabel: program.label }, program.id) });
  };
}

/** What it has said itself, and what programs say, unless they answer somebody else. */
function isMeantFor(studioId: string, message: BridgeMessage, { messages }: Pick<Bridge, "messages">): boolean {
  const cause = messages.find(isFromStudio(message) ? message.id : (message.inReplyToId ?? ""));
  return cause ? cause.programId === studioId || !isFromStudio(cause.message) : !isFromStudio(message);
}

function answer(response: ServerResponse, value: z.input<typeof newsSchema> | z.input<typeof postedSchema>): void {
  response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify(value));
}
