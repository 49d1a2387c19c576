import type { IncomingMessage, ServerResponse } from "node:http";
import { z } from "zod";
import { bridgeMessageSchema, syncedProjectSchema } from "#common/operations/bridge-operations.ts";
import type { Bridge } from "./bridge.ts";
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
const postSchema = bridgeMessageSchema.partial().extend({ sender: z.enum(["daravor", "user"]).optional() });

/** Lets the studio of another computer read this bridge, and give tasks to the programs here. */
export function studioDoor(bridge: Bridge): (request: IncomingMessage, response: ServerResponse) => Promise<void> {
  return async (request, response) => {
    const program = bridge.programs.find(bridge.programs.idOf(tokenOf(request)) ?? "");
    if (program?.platform !== studioPlatform) return void response.writeHead(401).end("This studio doesn't know the token.");
    bridge.programs.greet(program.id)();
    if (request.method !== "POST") {
      const since = Number(new URL(request.url ?? "", "http://bridge").searchParams.get("since"));
      const { activeProject } = bridge.state();
      return answer(response, { change: bridge.messages.change, messages: bridge.messages.list(since || 0), activeProject });
    }
    const given = postSchema.safeParse(await readBody(request));
    if (!given.success) return void response.writeHead(400).end("This is no message for the bridge.");
    // A folder of the other computer means nothing here.
    const projectPath = given.data.projectPath && bridge.projects.find(given.data.projectPath)?.path;
    answer(response, { message: bridge.desk.post({ ...given.data, projectPath }) });
  };
}

function answer(response: ServerResponse, value: z.input<typeof newsSchema> | z.input<typeof postedSchema>): void {
  response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify(value));
}
