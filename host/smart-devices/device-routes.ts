/*
 * Puts the devices behind HTTP in two ways. A phone's request is checked against a schema and
 * passed on to the matching method. A screen must show the PIN: a television posts it in a form
 * and from then on sends a cookie, while a watch sends it in a header with each question. Both use
 * the same lock, so their wrong tries add up.
 */
import { createHmac } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { z } from "zod";
import { doorPort } from "#common/fleet/door-protocol.ts";
import { handoffSchema, tvCommandSchema } from "#common/operations/smart-device-operations.ts";
import { readBody } from "../bridge/programs/program-request.ts";
import { sendJson, tell, type DoorRoute, type OpenRoute } from "../fleet/door/door-server.ts";
import { pinPage, shownPage } from "./shown-page.ts";
import type { SmartDevices } from "./smart-devices.ts";

const anything = z.unknown();
const callerSchema = z.object({ callerSummary: z.string() });
/**
 * In characters; a form with a PIN of four digits, "pin=4711", has 8.
 */
const longestForm = 200;
const cookieName = "screen";
const cookieSeconds = 365 * 24 * 3600;

/** What the owner's phone asks of the devices at home, by way of this computer. */
export function phoneRoutes(devices: SmartDevices): DoorRoute[] {
  // The type parameter ties the schema to the answer, which gets the parsed body and not the raw
  // one.
  const route = <Body>(path: string, schema: z.ZodType<Body>, answer: (body: Body) => object | Promise<object>): DoorRoute => ({
    methods: ["POST"], path: `/api/bridge/${path}`,
    async handle(request, response) {
      const body = schema.safeParse(await readBody(request));
      if (body.success) sendJson(response, await answer(body.data));
      else tell(response, 400, "This is no request of a studio.");
    },
  });
  return [
    {
      methods: ["GET"], path: "/api/bridge/device-state",
      handle(_request, response) {
        // The PIN is taken out here, so that a phone's token doesn't also yield what opens the
        // screen routes.
        const { devicePin: _, ...state } = devices.state();
        sendJson(response, state);
      },
    },
    route("lan-scan", anything, async () => ({ devices: await devices.find() })),
    route("tv-control", tvCommandSchema, (command) => devices.control(command)),
    route("handoff", handoffSchema, (handoff) => devices.handOff(handoff)),
    route("escalation", callerSchema, ({ callerSummary }) => devices.escalate({ callerSummary, channel: "voice_receptionist" })),
  ];
}

/** For screens and watches at home that can't be given a token: they show the owner's PIN, and get only what he has handed over. */
export function screenRoutes(devices: SmartDevices): OpenRoute[] {
  // A few digits are no lock against the whole internet, to which a tunnel may lead.
  const isMeant = ({ socket }: IncomingMessage) => socket.localPort === doorPort;
  // Worked out anew for each request and stored nowhere. After a change of PIN no earlier cookie
  // fits, and each television has to enter the new one.
  const tokenNow = () => createHmac("sha256", devices.screenKey).update(devices.state().devicePin).digest("base64url");
  return [
    {
      methods: ["GET"], path: "/tv", isMeant,
      handle(request, response) {
        // The header may hold several cookies, as in "a=1; screen=xyz", so it is split and one
        // whole pair has to match.
        const isKnown = request.headers.cookie?.split(/; */).includes(`${cookieName}=${tokenNow()}`);
        sendPage(response, isKnown ? shownPage(devices.state().activeHandoff) : pinPage());
      },
    },
    {
      methods: ["POST"], path: "/tv", isMeant,
      async handle(request, response) {
        // A form that is too long or has no such field is checked as an empty PIN.
        const problem = devices.lock.check(new URLSearchParams(await readForm(request)).get("pin") ?? "");
        if (problem) return sendPage(response, pinPage(problem), 403);
        response.setHeader("set-cookie", `${cookieName}=${tokenNow()}; Path=/tv; Max-Age=${cookieSeconds}; HttpOnly; SameSite=Strict`);
        // With 303 the browser fetches the page by GET, so that loading it again doesn't post the
        // PIN again.
        response.writeHead(303, { location: "/tv" }).end();
      },
    },
    {
      methods: ["GET"], path: "/api/bridge/watch", isMeant,
      handle(request, response) {
        const problem = devices.lock.check(String(request.headers["x-device-pin"] ?? ""));
        if (problem) return tell(response, 403, problem);
        // Without an alert this is undefined, which JSON would drop; null keeps the field in the
        // answer.
        const { activeHandoff, escalationAlerts: [alert] } = devices.state();
        sendJson(response, { handoff: activeHandoff, urgentCaller: alert ?? null });
      },
    },
  ];
}

async function readForm(request: IncomingMessage): Promise<string> {
  let text = "";
  for await (const piece of request) {
    text += String(piece);
    if (text.length > longestForm) return "";
  }
  return text;
}

function sendPage(response: ServerResponse, text: string, status = 200): void {
  // Without it, the form would arrive as somebody else's.
  response.setHeader("referrer-policy", "same-origin");
  // One address gives the form or the handoff, depending on the cookie, so no copy may be kept.
  response.writeHead(status, { "content-type": "text/html; charset=utf-8", "cache-control": "no-store" }).end(text);
}
