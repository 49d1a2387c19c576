/*
 * Answers a host's calls to outside services and notes what was asked. A request becomes an entry
 * in requests, its call is the key into answers, and the entry found there, or what it returns as
 * a function, goes back as JSON. A host started with the variables loads services-nearby.cjs
 * first, which sends its https requests to this port.
 */
import type { IncomingMessage } from "node:http";
import { fileURLToPath } from "node:url";
import { readBody, serve } from "../serve.ts";

interface ServiceRequest {
  /** Such as "GET api.test/orders/7". */
  call: string;
  headers: IncomingMessage["headers"];
  body: unknown;
}

interface ServiceAnswer {
  status?: number;
  headers?: Record<string, string>;
  body?: unknown;
}

/** The services of the internet, as the host finds them. */
export interface Services {
  requests: ServiceRequest[];
  /** By call. What isn't here is unknown there. */
  answers: Record<string, ServiceAnswer | ((request: ServiceRequest) => ServiceAnswer | Promise<ServiceAnswer>)>;
  /** Lets a host find them. */
  variables: Record<string, string>;
  close(): Promise<void>;
}

export async function startServices(): Promise<Services> {
  const server = await serve(async (request, response) => {
    const text = await readBody(request);
    const { pathname } = new URL(request.url ?? "/", "http://services");
    // The Host header names the service and the query is dropped, so GET /orders/7?full=1 at
    // api.test becomes "GET api.test/orders/7". An empty body becomes null; any other must be
    // JSON.
    const asked = { call: `${request.method} ${request.headers.host}${pathname}`, headers: request.headers, body: text ? (JSON.parse(text) as unknown) : null };
    services.requests.push(asked);
    const known = services.answers[asked.call] ?? { status: 404, body: { error: "unknown" } };
    const { status = 200, headers = {}, body = {} } = typeof known === "function" ? await known(asked) : known;
    response.writeHead(status, { "Content-Type": "application/json", ...headers }).end(JSON.stringify(body));
  });
  // Made after the server, because the variables need its port.
  const services: Services = {
    requests: [], answers: {}, close: server.close,
    variables: { NODE_OPTIONS: `--require ${fileURLToPath(new URL("services-nearby.cjs", import.meta.url))}`, TEST_SERVICES_PORT: String(server.port) },
  };
  return services;
}
