/*
 * Finds out which of several addresses of one computer answers, by racing a health request to each
 * of them. probeHomeBaseHealth staggers the starts and ends the race through one abort controller,
 * which the time limit, the caller's signal and the first healthy answer all trigger. What the
 * winner tells of its own addresses goes through saveHomeBasePairingEndpoints into the stored
 * pairing before the result is returned. A race that fails or is stopped gives undefined, not an
 * error.
 */
import { z } from "zod";
import { doorTokenHeader, gpuHealthPath } from "#common/fleet/door-protocol.ts";
import { pause } from "#common/pause.ts";
import { classifyHomeBaseTransport, normalize, type HomeBaseTransport } from "./candidates.ts";
import { loadHomeBasePairing, saveHomeBasePairing } from "./home-base-pairing.ts";

export interface HomeBaseProbeResult {
  endpoint: string;
  transport: HomeBaseTransport;
  latencyMs: number;
  residentModel: string;
  deviceName: string;
}

export interface ProbeOptions {
  timeoutMs?: number | undefined;
  fetchImpl?: typeof fetch | undefined;
  signal?: AbortSignal | undefined;
  persistEndpoints?: boolean | undefined;
}

const usualLimitMs = 800;
const shortestLimitMs = 100;
const shortestToken = 16;
const headStartMs = 20;
const longestHeadStartMs = 40;

/**
 * One entry that isn't text empties the whole list, and an empty list leaves the stored addresses
 * as they are.
 */
const urls = z.array(z.string()).catch([]);
/**
 * Only the two flags decide whether an answer is healthy. A missing or wrong name gets its
 * default, and malformed endpoints just mean that nothing is saved.
 */
const healthSchema = z.object({
  ok: z.literal(true), ollamaOnline: z.literal(true),
  residentModel: z.string().min(1).catch("gemma4:e4b-it-qat"), deviceName: z.string().min(1).catch("Home-Base PC"),
  endpoints: z.object({ lanUrls: urls, tailscaleUrls: urls, tunnelUrl: z.string().nullable().optional().catch(undefined) }).optional().catch(undefined),
});

/** Asks all addresses at once; the first healthy answer counts. Undefined where none comes in time. */
export async function probeHomeBaseHealth(
  candidates: readonly string[], token: string, { timeoutMs = usualLimitMs, fetchImpl = fetch, signal, persistEndpoints = true }: ProbeOptions = {},
): Promise<HomeBaseProbeResult | undefined> {
  const addresses = candidates.flatMap((address) => normalize(address) ?? []);
  const fleetToken = token.trim();
  if (addresses.length === 0 || fleetToken.length < shortestToken || signal?.aborted) return undefined;
  const over = new AbortController();
  const end = () => over.abort();
  // The limit includes the head starts. A timeoutMs of 30 is raised to 100, which leaves 60 ms to
  // an address held back for 40.
  const timer = setTimeout(end, Math.max(shortestLimitMs, timeoutMs));
  signal?.addEventListener("abort", end);
  const startedAt = performance.now();

  const ask = async (endpoint: string, index: number): Promise<HomeBaseProbeResult> => {
    // Addresses 0, 1, 2 and 3 start after 0, 20, 40 and 40 ms. One whose turn comes after the race
    // is over is not asked any more.
    await pause(Math.min(longestHeadStartMs, index * headStartMs));
    over.signal.throwIfAborted();
    const answer = await fetchImpl(endpoint + gpuHealthPath, { headers: { [doorTokenHeader]: fleetToken }, signal: over.signal });
    if (!answer.ok) throw new Error("refused");
    const { residentModel, deviceName, endpoints } = healthSchema.parse(await answer.json());
    // Two answers can arrive almost together. Nothing is awaited between this check and end(), so
    // just one gets through and saves its addresses.
    over.signal.throwIfAborted();
    end();
    if (persistEndpoints && endpoints) saveHomeBasePairingEndpoints({ ...endpoints, preferredHostOrigin: endpoint });
    return { endpoint, transport: classifyHomeBaseTransport(endpoint), latencyMs: Math.max(1, Math.round(performance.now() - startedAt)), residentModel, deviceName };
  };

  try {
    return await Promise.any(addresses.map(ask));
  } catch {
    // A stop by the caller lands here too, so the caller has to look at its own signal to tell it
    // from silence.
    return undefined;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", end);
  }
}

/** What the computer tells of its own addresses. */
export function saveHomeBasePairingEndpoints({ lanUrls, tailscaleUrls, tunnelUrl, preferredHostOrigin }: {
  lanUrls: readonly string[]; tailscaleUrls: readonly string[]; tunnelUrl?: string | null | undefined; preferredHostOrigin?: string | undefined;
}): void {
  const pairing = loadHomeBasePairing() ?? { fleetToken: "", deviceId: "", deviceName: "", lanUrls: [], tailscaleUrls: [], tunnelUrl: null };
  // An undefined tunnelUrl keeps the stored one, while null overwrites it.
  saveHomeBasePairing({
    ...pairing,
    ...(lanUrls.length > 0 && { lanUrls: [...lanUrls] }), ...(tailscaleUrls.length > 0 && { tailscaleUrls: [...tailscaleUrls] }),
    ...(tunnelUrl !== undefined && { tunnelUrl }), ...(preferredHostOrigin && { hostOrigin: preferredHostOrigin }),
  });
}
