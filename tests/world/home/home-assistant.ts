/*
 * Serves a small part of Home Assistant's web interface on loopback: the list of states, and the
 * calls to services. Each request must carry the token, and each service call is written down in
 * `calls` for a test to compare.
 */
import { readBody, serve } from "../serve.ts";

export interface HomeAssistant {
  address: string;
  token: string;
  /** Such as "light.turn_off light.hall". */
  calls: { call: string; body: unknown }[];
  close(): Promise<void>;
}

/**
 * These states are fixed: a service call is recorded but switches nothing, so a light stays "on"
 * after "turn_off".
 */
const entities = [["light.hall", "Hall"], ["light.kitchen", "Kitchen"], ["lock.front", "Front door"]].map(([id, name]) => ({ entity_id: id, state: "on", attributes: { friendly_name: name } }));

/** The server that works the owner's lights and locks. */
export async function startHomeAssistant(): Promise<HomeAssistant> {
  const server = await serve(async (request, response) => {
    // The token is read anew for each request, so a test that changes `assistant.token` locks out
    // whoever still has the old one.
    if (request.headers.authorization !== `Bearer ${assistant.token}`) return void response.writeHead(401).end("401: Unauthorized");
    if (request.url === "/api/states") return void response.writeHead(200, { "Content-Type": "application/json" }).end(JSON.stringify(entities));
    // "/api/services/light/turn_off" gives "light" and "turn_off". Other paths leave `service`
    // undefined and end in a 404.
    const [, domain, service] = /^\/api\/services\/([^/]+)\/([^/]+)$/.exec(request.url ?? "") ?? [];
    if (!service || request.method !== "POST") return void response.writeHead(404).end();
    const body = JSON.parse(await readBody(request)) as { entity_id: string };
    // With "light.hall" in the body, this is recorded as "light.turn_off light.hall".
    assistant.calls.push({ call: `${domain}.${service} ${body.entity_id}`, body });
    response.writeHead(200, { "Content-Type": "application/json" }).end("[]");
  });
  const assistant: HomeAssistant = { address: `http://127.0.0.1:${server.port}`, token: "token-of-the-house", calls: [], close: server.close };
  return assistant;
}
