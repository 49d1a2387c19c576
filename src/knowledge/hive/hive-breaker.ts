import { z } from "zod";
import { request } from "#platform/http/request.ts";
import { observable, type Listener } from "#platform/state/observable.ts";
import { hiveBaseUrls } from "./hive-address.ts";
import { buildHiveHeaders, forgetHiveSession, hiveSessionToken } from "./hive-session.ts";

interface HiveBreakerState {
  mode: "online" | "degraded_offline";
  /** "healthy", or why the exchange isn't called. */
  reason: string;
  trippedAt: number | null;
  lastHealthOkAt: number | null;
  pendingOutboxCount: number;
}

const probeEveryMs = 20_000;
const probeMs = 1_500;
const healthSchema = z.object({ ok: z.literal(true) });

/** Remembers whether the exchange answers. While it doesn't, nobody calls it, so that its silence costs no time. */
class HiveCircuitBreaker {
  #state: HiveBreakerState = { mode: "online", reason: "healthy", trippedAt: null, lastHealthOkAt: null, pendingOutboxCount: 0 };
  /** The state as listeners know it. Of a new reason or time alone they don't hear. */
  readonly #told = observable(this.#state);
  #recoveryTimer: ReturnType<typeof setInterval> | undefined;
  #probeInFlight: Promise<boolean> | null = null;

  isOffline(): boolean {
    return this.#state.mode === "degraded_offline";
  }

  getState = (): HiveBreakerState => this.#state;

  subscribe = (listener: Listener<HiveBreakerState>): (() => void) => this.#told.subscribe(listener);

  setPendingOutboxCount(count: number): void {
    const pendingOutboxCount = Math.max(0, count);
    if (pendingOutboxCount === this.#state.pendingOutboxCount) return;
    this.#state = { ...this.#state, pendingOutboxCount };
    this.#told.update(this.#state);
  }

  tripOffline(reason = "gateway_unreachable"): void {
    const wasOnline = !this.isOffline();
    this.#state = { ...this.#state, mode: "degraded_offline", reason, trippedAt: this.#state.trippedAt ?? Date.now() };
    this.#startRecoveryHeartbeat();
    if (wasOnline) this.#told.update(this.#state);
  }

  markOnline(): void {
    const wasOffline = this.isOffline();
    this.#state = { ...this.#state, mode: "online", reason: "healthy", trippedAt: null, lastHealthOkAt: Date.now() };
    this.stopRecoveryHeartbeat();
    if (wasOffline) this.#told.update(this.#state);
  }

  stopRecoveryHeartbeat(): void {
    clearInterval(this.#recoveryTimer);
    this.#recoveryTimer = undefined;
  }

  /** Asks whether the exchange is well. Who asks meanwhile gets the same answer. */
  probeHealthNow(): Promise<boolean> {
    this.#probeInFlight ??= this.#probe().finally(() => (this.#probeInFlight = null));
    return this.#probeInFlight;
  }

  #startRecoveryHeartbeat(): void {
    if (typeof window === "undefined") return;
    this.#recoveryTimer ??= setInterval(() => void this.probeHealthNow(), probeEveryMs);
  }

  async #probe(): Promise<boolean> {
    const baseUrls = hiveBaseUrls();
    for (const baseUrl of baseUrls) {
      const token = hiveSessionToken();
      const result = await request(`${baseUrl}/api/hive/health?t=${Date.now()}`, {
        headers: buildHiveHeaders(), signal: AbortSignal.timeout(probeMs), via: "host", isOwnersAddress: true,
      });
      // After a restart it may know nobody any more: the next probe comes without the token.
      if (!result.ok && result.reason === "status" && result.response.status === 401) forgetHiveSession(token);
      if (!result.ok || !healthSchema.safeParse(await result.response.json().catch(() => null)).success) continue;
      this.markOnline();
      return true;
    }
    if (baseUrls.length > 0) this.tripOffline("health_probe_failed");
    return false;
  }
}

export const hiveBreaker = new HiveCircuitBreaker();
