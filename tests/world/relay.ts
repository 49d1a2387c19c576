import { readBody, serve, type RunningServer } from "./serve.ts";

interface Relay extends RunningServer {
  /** Phones that wait for news, each with the room in which it waits. */
  registrations: { room: string | null; deviceLabel: string; deviceToken: string }[];
}

/** Passes the studio's news on to the owner's phone. */
export async function startRelay(): Promise<Relay> {
  const registrations: Relay["registrations"] = [];
  const server = await serve(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? "", "http://relay");
    if (request.method !== "POST" || pathname !== "/v1/mission/fcm-register") return void response.writeHead(404).end();
    const { deviceLabel, deviceToken } = JSON.parse(await readBody(request)) as Relay["registrations"][number];
    registrations.push({ room: searchParams.get("room"), deviceLabel, deviceToken });
    response.end("{}");
  });
  return { ...server, registrations };
}
