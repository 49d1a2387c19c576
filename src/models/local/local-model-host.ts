/*
 * Holds one observable profile of this machine and fills it from the shell's hardware figures, the
 * Ollama server's model list, and samples of the graphics processor. Every write to the live
 * profile goes through `change()`, which tells subscribers, while `persist()` puts the lasting
 * part into `storedHost`. The subscription made in `start()` brings stored choices back into the
 * profile. A probe measures the hardware first, because the tier decides whether the server is
 * asked. The exported host is one shared object that also carries the operations, setup and step
 * functions.
 */
import { gpuQuery, readGpuAnswer, type GpuFigures } from "#common/local-models/gpu-query.ts";
import type { HeartbeatSample } from "#common/operations/local-model-operations.ts";
import { isLoopbackHost } from "#common/net/private-address.ts";
import { isPersistentGpuStreamActive, registerThermalStreamConsumer } from "#platform/heartbeat.ts";
import { getShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Listener, type MutableObservable, type Observable } from "#platform/state/observable.ts";
import { deviceSpecMonitor } from "./device-spec-monitor.ts";
import { withGpuFigures, withHeartbeat, type RamFigures, type ThermalSample } from "./gpu-telemetry.ts";
import {
  firstHostProfile, keptFieldsOf, storedHost, type LlmMode, type LocalHostProfile, type RolePins, type WorkflowRole,
} from "./host-profile.ts";
import { defaultRolePins, tierOfMeasuredHost } from "./host-tiers.ts";
import { makeModelOperations } from "./model-operations.ts";
import { bestInstalledModel, contextSizeFor, detectedVramGb, modelForRole } from "./model-selection.ts";
import { makeModelSetup } from "./model-setup.ts";
import { ollamaAddressOf, readOllamaModels } from "./ollama-server.ts";
import { makeOllamaStep } from "./ollama-step.ts";
import { readHardware } from "./read-hardware.ts";

const firstLookMs = 1500;
/**
 * Also the age at which a look counts as old: on focus, the server is asked again only after more
 * than 30 seconds.
 */
const thermalPollMs = 30_000;
const probeMs = 1200;
/** Nobody waits for these looks, and a computer that has just started, or is at work with a model, may be slow. */
const firstProbeMs = 15_000;

/**
 * Role pins may be given singly, since `updateConfig` fills in the others from the current
 * profile.
 */
export type HostConfigPatch = Partial<Omit<LocalHostProfile, "rolePins">> & { rolePins?: Partial<RolePins> };

/** Knows this machine as a host for local models, and keeps the owner's choices about them. */
export class LocalHost implements Observable<LocalHostProfile> {
  #state: MutableObservable<LocalHostProfile> | undefined;

  /**
   * Each call sets timers and listeners of its own, so the returned function has to run before a
   * second start.
   */
  start(): () => void {
    const measure = () => void this.pollThermalTelemetry();
    const findModels = () => void this.probeOllamaAndHardware(undefined, firstProbeMs);
    const firstLook = setTimeout(() => {
      findModels();
      measure();
    }, firstLookMs);
    const poll = setInterval(() => {
      measure();
      // With the computer, the studio often starts before its model server.
      if (!this.getState().ollamaOnline && !document.hidden) findModels();
    }, thermalPollMs);
    // He may have been in a terminal, where he has fetched another model.
    const lookOnReturn = () => {
      if (Date.now() - this.getState().lastProbedAt > thermalPollMs) findModels();
    };
    addEventListener("focus", lookOnReturn);
    const endFollowing = storedHost.subscribe((stored) => {
      // The stored thermal record may hold no more than the memory total and would replace the
      // live sample, so it is left out. `change()` rather than `updateConfig()` takes the rest, as
      // storing from here would set off this subscription again.
      const { thermal: _, rolePins, ...kept } = stored;
      this.change({ ...kept, rolePins: { ...this.getState().rolePins, ...rolePins } });
    });
    return () => {
      clearTimeout(firstLook);
      clearInterval(poll);
      removeEventListener("focus", lookOnReturn);
      endFollowing();
    };
  }

  getState(): LocalHostProfile {
    return this.#profile.getState();
  }

  getProfile(): LocalHostProfile {
    return this.getState();
  }

  /** The listener also gets the current profile at once. */
  subscribe(listener: Listener<LocalHostProfile>): () => void {
    const end = this.#profile.subscribe(listener);
    listener(this.getState());
    return end;
  }

  /** Stores the change as well. */
  updateConfig(patch: HostConfigPatch): LocalHostProfile {
    // With `{ rolePins: { codingRepoModel: "x" } }`, this one pin changes and the others stay.
    // Without the merge, the patch would replace the whole set.
    this.change({ ...patch, rolePins: { ...this.getState().rolePins, ...patch.rolePins } });
    this.persist();
    return this.getState();
  }

  /** Tells subscribers, and stores nothing. */
  change(patch: Partial<LocalHostProfile>): LocalHostProfile {
    // Values are compared by identity, one level deep. A patch of equal strings and numbers tells
    // nobody, but a newly built array or object counts as a change even when its contents are the
    // same.
    const isNew = (Object.keys(patch) as (keyof LocalHostProfile)[]).some((name) => patch[name] !== this.getState()[name]);
    if (isNew) this.#profile.update((profile) => ({ ...profile, ...patch }));
    return this.getState();
  }

  persist(): void {
    const { vramTotalMb } = this.getState().thermal;
    // Only a measured memory total is stored. Without a measurement the earlier stored one stays,
    // so a failed query doesn't wipe it out.
    const thermal = this.getState().hasMeasuredGpu ? { vramTotalMb } : storedHost.getState().thermal;
    const record = { ...keptFieldsOf(this.getState()), thermal };
    storedHost.update(() => record);
  }

  buildInitialProfile(): LocalHostProfile {
    return firstHostProfile({
      device: deviceSpecMonitor.getSpec(),
      hasWebGpu: "gpu" in navigator,
      isWebEmbed: "VYRA_BOT_EMBED_CONFIG" in window || new URLSearchParams(location.search).get("role") === "visitor",
      stored: storedHost.getState(),
      now: Date.now(),
    });
  }

  /** Looks at the machine, then asks the server at this address, else at the known one, for its models. */
  async probeOllamaAndHardware(address?: string, longestMs = probeMs): Promise<LocalHostProfile> {
    // Has to come first: the tier read next may be new, and tier 0 ends the look before any server
    // is asked. The time limit covers only the request for the list, not this step.
    await this.#measureTier();
    const { tierNumber, ollamaEndpoint: known } = this.getState();
    if (tierNumber === 0) return this.getState();

    const ollamaEndpoint = ollamaAddressOf(address || known);
    if (!mayAsk(ollamaEndpoint)) return this.getState();
    const listed = await readOllamaModels(ollamaEndpoint, "/api/tags", { signal: AbortSignal.timeout(longestMs) });
    // Meanwhile another look has found the server elsewhere: this one must not lead back.
    if (!address && ollamaAddressOf(this.getState().ollamaEndpoint) !== ollamaEndpoint) return this.getState();
    // Set whether or not the server answered, so a failed look also holds back the next one on
    // focus.
    const lastProbedAt = Date.now();
    // The list of models from an earlier look stays, and nothing is stored. Progress runs from 25
    // without a server, through 50 with an empty one and 75 with models, to 100 after a passed
    // test.
    if (!listed) return this.change({ ollamaOnline: false, ollamaEndpoint, setupProgressPct: 25, lastProbedAt });

    const installed = listed.map(({ name }) => name);
    // Read again after the wait, since the owner may have chosen another model meanwhile. The
    // active model stays only if its full name is listed: "llama3" gives way when the list has
    // just "llama3:latest".
    const { activeOllamaModel, recommendedOllamaModel, lastTestVerification } = this.getState();
    this.change({
      ollamaOnline: true,
      ollamaEndpoint,
      installedOllamaModels: installed,
      installedModelBytes: Object.fromEntries(listed.map(({ name, bytes }) => [name, bytes])),
      activeOllamaModel: installed.includes(activeOllamaModel)
        ? activeOllamaModel
        : (bestInstalledModel(installed) ?? recommendedOllamaModel),
      setupProgressPct: lastTestVerification?.ok ? 100 : installed.length > 0 ? 75 : 50,
      lastProbedAt,
    });
    this.persist();
    return this.getState();
  }

  /** Costs nothing while the shell's heartbeat tells of the graphics processor. */
  async pollThermalTelemetry(): Promise<ThermalSample> {
    registerThermalStreamConsumer(this.ingestPersistentSystemSample);
    const run = getShellBridge()?.coderRunScript;
    if (run && !isPersistentGpuStreamActive()) {
      const ram = await this.#ramFigures();
      // Only an outright `false` stops the question; `undefined` means nobody has tried yet. After
      // a failed query, polls go on with memory figures alone until a heartbeat reports a graphics
      // processor.
      const gpu = this.getState().hasMeasuredGpu === false ? null : await askGpu(run);
      this.#takeGpuFigures(gpu, ram);
    }
    return this.getState().thermal;
  }

  /**
   * An arrow function in a field, because it is handed over bare and still needs its `this`. Each
   * poll registers this same function.
   */
  readonly ingestPersistentSystemSample = (sample: HeartbeatSample): void => {
    const hasMeasuredGpu = sample.gpuAvailable ?? false;
    const thermal = withHeartbeat(this.getState().thermal, sample, Date.now());
    // Spreading `false` adds nothing, so without a graphics processor the estimated memory keeps
    // its value.
    this.change({ thermal, hasMeasuredGpu, ...(hasMeasuredGpu && measuredVram(thermal)) });
  };

  getDetectedVramGb(): number {
    return detectedVramGb(this.getState());
  }

  resolveSessionResidentModel(role: WorkflowRole = "daily_multimodal"): string {
    return modelForRole(this.getState(), role);
  }

  /**
   * The changes are laid over a copy, so a caller can ask what would hold under other settings
   * without altering the profile.
   */
  resolveOptimalLocalNumCtx(modelId: string, changes: Partial<LocalHostProfile> = {}): number {
    return contextSizeFor(modelId, { ...this.getState(), ...changes });
  }

  buildDefaultRolePins(tierNumber: number, ramGb: number, vramGb = 8): RolePins {
    return defaultRolePins(tierNumber, ramGb, vramGb);
  }

  /** Browsers tell of at most 8 GB, so the shell's figures decide where there are any. */
  async #measureTier(): Promise<void> {
    const hardware = await readHardware();
    if (!hardware?.totalMemoryGb) return;
    const profile = this.getState();
    const ramGb = Math.round(hardware.totalMemoryGb);
    const cpuThreads = hardware.cpuCores || profile.cpuThreads || 8;
    // The profile has the same tier fields, so it stands in when the figures match no tier, and
    // the assignments below then keep the old values.
    const tier = tierOfMeasuredHost(ramGb, cpuThreads) ?? profile;
    const recommendedOllamaModel = profile.userOverrideModel || tier.recommendedOllamaModel;
    // A start on the browser's 8 GB may have picked this small model. When the shell then reports
    // 32 GB, the recommended one takes its place, unless the owner has set an override.
    const isOutgrown = profile.activeOllamaModel === "qwen2.5-coder:1.5b" && ramGb >= 16;
    this.change({
      ramGb,
      cpuThreads,
      hasAppleChip: /^Apple\b/.test(hardware.cpuModel),
      tierId: tier.tierId,
      tierNumber: tier.tierNumber,
      label: tier.label,
      shortBadge: tier.shortBadge,
      estimatedVramGb: profile.hasMeasuredGpu ? profile.estimatedVramGb : tier.estimatedVramGb,
      recommendedOllamaModel,
      activeOllamaModel: profile.userOverrideModel || (isOutgrown ? recommendedOllamaModel : profile.activeOllamaModel),
    });
  }

  async #ramFigures(): Promise<RamFigures> {
    const { ramGb, thermal } = this.getState();
    const hardware = await readHardware();
    if (!hardware?.totalMemoryGb) return { sysRamTotalGb: ramGb || 31, sysRamUsedGb: thermal.sysRamUsedGb || 12 };
    const sysRamTotalGb = toOneDecimal(hardware.totalMemoryGb);
    // Of 31.7 GB with 20.5 free, 11.2 are in use. Missing free memory counts as 12 GB, which on an
    // 8 GB machine would give -4, hence the lower bound of 1.
    return { sysRamTotalGb, sysRamUsedGb: toOneDecimal(Math.max(1, sysRamTotalGb - (hardware.freeMemoryGb ?? 12))) };
  }

  #takeGpuFigures(gpu: GpuFigures | null, ram: RamFigures): void {
    const { thermal: last, autoCoolProtectionEnabled } = this.getState();
    const now = Date.now();
    // The last temperature and load stay as they were; only the memory figures and the time are
    // renewed.
    if (!gpu) return void this.change({ thermal: { ...last, ...ram, updatedAt: now }, hasMeasuredGpu: false });
    const thermal = withGpuFigures(last, gpu, ram, autoCoolProtectionEnabled, now);
    this.change({ thermal, hasMeasuredGpu: true, ...measuredVram(thermal) });
  }

  /** Made with the first use, so that importing the service reads nothing. */
  get #profile(): MutableObservable<LocalHostProfile> {
    return (this.#state ??= observable(this.buildInitialProfile()));
  }
}

function measuredVram({ vramTotalMb }: ThermalSample): Pick<LocalHostProfile, "estimatedVramGb"> {
  // A card reporting 8188 MB gives 7.996, so 8. Anything smaller than 4 GB, including 0, counts as
  // 4.
  return { estimatedVramGb: Math.max(4, Math.round(vramTotalMb / 1024)) };
}

async function askGpu(run: NonNullable<ShellBridge["coderRunScript"]>): Promise<GpuFigures | null> {
  // A rejected call, a refused command and an unsuccessful run all end as `null`, which the caller
  // takes as no graphics processor.
  const answer = await run({ command: [gpuQuery.program, ...gpuQuery.arguments].join(" ") }).catch(() => null);
  return answer?.ok ? readGpuAnswer(answer.stdout) : null;
}

function toOneDecimal(value: number): number {
  return Math.round(value * 10) / 10;
}

export function makeLocalModelHost() {
  const host = new LocalHost();
  const operations = makeModelOperations(host);
  // Assigns onto the instance itself. A spread copy would lose the class's methods and its private
  // state.
  return Object.assign(host, operations, makeModelSetup(host), makeOllamaStep(host, operations));
}

/** @internal */
export type LocalModelHost = ReturnType<typeof makeLocalModelHost>;
export const localModelHost = makeLocalModelHost();

export function setLlmMode(llmMode: LlmMode): LlmMode {
  return localModelHost.updateConfig({ llmMode }).llmMode;
}

/** A page from another computer gets no answer from a server on this one. */
function mayAsk(address: string): boolean {
  // The page is on this computer if it runs in the shell or was served from a loopback name.
  // Opened from elsewhere, it may still ask a server at a network address, but not one at a
  // loopback address.
  const isOwn = getShellBridge() !== null || isLoopbackHost(location.hostname);
  return isOwn || !isLoopbackHost(URL.parse(address)?.hostname ?? "");
}
