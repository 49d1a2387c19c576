// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { startDeva, type Deva } from "../../../tests/world/deva/deva-server.ts";
import type { RecipePack } from "#common/operations/recipe-operations.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { SitePlaybook } from "../playbooks/playbook-types.ts";
import type { ExecutionProof } from "./hive-types.ts";

let deva: Deva;
let standIn: Deva;

/** A studio that has just been opened, with what its store holds. */
async function openStudio() {
  vi.resetModules();
  return {
    ...(await import("./hive-address.ts")),
    ...(await import("./hive-bootstrap.ts")),
    ...(await import("./hive-breaker.ts")),
    ...(await import("./hive-client.ts")),
    ...(await import("./hive-lookups.ts")),
    ...(await import("./hive-outbox.ts")),
    ...(await import("./hive-publish.ts")),
    ...(await import("./hive-session.ts")),
    ...(await import("./top-system-playbooks.ts")),
    ...(await import("./code/code-lookups.ts")),
    ...(await import("./code-knowledge-cache.ts")),
    ...(await import("./follow-exchange.ts")),
    ...(await import("../playbooks/playbook-store.ts")),
    ...(await import("../playbooks/playbook-normalizer.ts")),
    ...(await import("../system-playbooks/system-playbook-registry.ts")),
    ...(await import("#settings/settings-store.ts")),
    ...(await import("#platform/shell/shell-bridge.ts")),
  };
}
type Studio = Awaited<ReturnType<typeof openStudio>>;
let studio: Studio;

const proof: ExecutionProof = { verifiedAt: "2026-03-01T10:00:00.000Z", domProgressed: true, confirmationSignal: "url_progressed" };

function workflow(changes: Partial<SitePlaybook> = {}): SitePlaybook {
  return studio.normalizeSitePlaybook({
    domain: "books.test",
    urlPathPattern: "/invoices",
    intentCategory: "find_invoice",
    intentSummary: "find invoice",
    stepsJson: [{ action: "click", exactText: "Invoices" }, { action: "type", exactText: "Search", ariaName: "Search" }],
    ...changes,
  });
}

const pathsOf = ({ requests }: Deva) => requests.map(({ method, path }) => `${method} ${path}`);

beforeEach(async () => {
  localStorage.clear();
  indexedDB = new IDBFactory();
  [deva, standIn] = await Promise.all([startDeva(), startDeva()]);
  vi.stubEnv("VITE_HIVE_HOST_URL", standIn.address);
  studio = await openStudio();
  studio.chooseHiveAddress(deva.address);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
  studio.hiveBreaker.stopRecoveryHeartbeat();
  await Promise.all([deva.close(), standIn.close()]);
});

describe("a call", () => {
  it.each([
    ["up", "up", { from: "first" }, "online", 0],
    ["busy", "up", { from: "second" }, "online", 1],
    ["silent", "up", { from: "second" }, "online", 1],
    ["down", "down", null, "degraded_offline", 1],
  ] as const)("to an exchange that is %s, with one beside it that is %s, gives %j", async (first, second, answer, mode, asked) => {
    deva.answers["docs"] = { from: "first" };
    standIn.answers["docs"] = { from: "second" };
    [deva.mode, standIn.mode] = [first, second];
    expect(await studio.hiveFetch("/api/hive/docs", {}, { timeoutMs: 200 })).toEqual(answer && expect.objectContaining(answer));
    expect([studio.hiveBreaker.getState().mode, standIn.requests.length]).toEqual([mode, asked]);
  });

  it("is not made while the exchange is known to be silent, until one good answer", async () => {
    deva.mode = standIn.mode = "down";
    const told = vi.fn();
    studio.hiveBreaker.subscribe(told);
    await studio.hiveFetch("/api/hive/docs");
    studio.hiveBreaker.tripOffline("other");
    const { length } = deva.requests;
    expect(await studio.hiveFetch("/api/hive/docs")).toBeNull();
    expect([deva.requests.length, told.mock.calls.length, studio.hiveBreaker.getState().reason]).toEqual([length, 1, "other"]);

    expect(await Promise.all([studio.hiveBreaker.probeHealthNow(), studio.hiveBreaker.probeHealthNow()])).toEqual([false, false]);
    standIn.mode = "up";
    expect(await studio.hiveBreaker.probeHealthNow()).toBe(true);
    expect(studio.hiveBreaker.getState()).toMatchObject({ mode: "online", reason: "healthy", trippedAt: null });
  });

  it("opens what was sealed for this session and device, and renews a session that has run out", async () => {
    deva.answers["docs"] = { note: "Grüße" };
    localStorage["daravor_account_email"] = " Owner@Tea.test ";
    const tokens = await Promise.all([studio.ensureHiveSession(), studio.ensureHiveSession()]);
    expect([new Set(tokens).size, pathsOf(deva)]).toEqual([1, ["POST /v1/auth/hive-session"]]);
    expect(JSON.parse(deva.requests[0]?.body ?? "")).toMatchObject({ email: "owner@tea.test" });
    expect(await studio.hiveFetch("/api/hive/docs")).toEqual({ ok: true, note: "Grüße" });

    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3 * 3_600_000 });
    await studio.hiveFetch("/api/hive/docs", { method: "POST" });
    expect(pathsOf(deva).slice(2)).toEqual(["POST /v1/auth/hive-session", "POST /api/hive/docs"]);
    deva.forgetSessions();
    expect([await studio.publishVerifiedPlaybook(workflow(), proof), await studio.publishVerifiedPlaybook(workflow(), proof)]).toEqual([false, true]);
    expect(studio.hiveBreaker.getState()).toMatchObject({ mode: "online", pendingOutboxCount: 0 });
    // Another exchange gets neither the token nor what it opens.
    studio.chooseHiveAddress(standIn.address);
    expect(studio.hiveSessionToken()).toBe("");
  });

  it("finds an exchange again that has forgotten all sessions meanwhile", async () => {
    await studio.ensureHiveSession();
    standIn.mode = "down";
    studio.hiveBreaker.tripOffline();
    deva.forgetSessions();
    expect([await studio.hiveBreaker.probeHealthNow(), await studio.hiveBreaker.probeHealthNow()]).toEqual([false, true]);
  });

  it.each([
    ["http://exchange.test", ""],
    ["exchange.test/path?key=1", "https://exchange.test"],
    ["http://127.0.0.1:80/x", "http://127.0.0.1"],
    ["ftp://exchange.test", ""],
  ])("goes to the address %j as %j", (typed, address) => expect(studio.readHiveAddress(typed)).toBe(address));
});

describe("what was learned", () => {
  it("reaches other installations, once, however long the exchange was away", async () => {
    const stop = studio.followExchange();
    await studio.syncHiveBootstrapPack();
    deva.mode = standIn.mode = "busy";
    const way = workflow();
    for (let time = 0; time < 2; time += 1) expect(await studio.publishVerifiedPlaybook(way, proof)).toBe(false);
    expect(await studio.publishVerifiedPlaybook(workflow({ intentCategory: "export" }), proof)).toBe(false);
    expect(studio.hiveBreaker.getState()).toMatchObject({ mode: "degraded_offline", pendingOutboxCount: 2 });
    expect(studio.listStoredPlaybooks()).toHaveLength(2);

    deva.mode = "up";
    await studio.hiveBreaker.probeHealthNow();
    await vi.waitFor(() => expect(studio.hiveBreaker.getState().pendingOutboxCount).toBe(0));
    expect([...deva.arrivals.values()]).toEqual([1, 1]);
    stop();

    localStorage.clear();
    studio = await openStudio();
    studio.chooseHiveAddress(deva.address);
    await studio.syncHiveBootstrapPack();
    const [known] = studio.listStoredPlaybooks();
    expect(known).toMatchObject({ playbookHash: way.playbookHash, source: "hive_vault", status: "verified", stepsJson: way.stepsJson });
  });

  it("goes out in parts, keeps the newest, and an old one never follows a newer one", async () => {
    deva.mode = standIn.mode = "down";
    for (let number = 0; number < 151; number += 1) {
      await studio.publishCodeBlueprint({ ...blueprint, blueprintHash: `bp_${number}` });
    }
    expect(studio.hiveBreaker.getState().pendingOutboxCount).toBe(150);
    deva.mode = "up";
    await studio.hiveBreaker.probeHealthNow();
    expect(await studio.publishCodeBlueprint({ ...blueprint, blueprintHash: "bp_150" })).toBe(true);
    expect(await Promise.all([studio.flushHiveOutbox(), studio.flushHiveOutbox()])).toEqual([
      { flushed: 149, remaining: 0 }, { flushed: 0, remaining: 149 },
    ]);
    expect(pathsOf(deva).filter((path) => path === "POST /api/hive/publish-batch")).toHaveLength(6);
    expect([deva.arrivals.size, new Set(deva.arrivals.values())]).toEqual([150, new Set([1])]);
    expect(deva.kept.has("bp_0")).toBe(false);
  });

  it("no longer waits here once another window has sent it", async () => {
    const stop = studio.followExchange();
    deva.mode = standIn.mode = "down";
    await studio.publishCodeBlueprint(blueprint);
    expect(studio.hiveBreaker.getState().pendingOutboxCount).toBe(1);
    const key = Object.keys(localStorage).find((name) => name.startsWith("vyra_hive_web_fallback_outbox_v1/")) ?? "";
    localStorage.removeItem(key);
    window.dispatchEvent(new StorageEvent("storage", { key, storageArea: localStorage }));
    await vi.waitFor(() => expect(studio.hiveBreaker.getState().pendingOutboxCount).toBe(0));
    stop();
  });

  it("isn't held up by what the exchange refuses", async () => {
    const payload = workflow();
    for (let number = 0; number < 26; number += 1) {
      studio.enqueueHiveOutboxItem({ dedupeKey: `${number}`, type: "playbook", payload, executionProof: { ...proof, verifiedAt: number < 25 ? "" : "now" } });
      await new Promise((resolve) => setTimeout(resolve, 2));
    }
    expect(await studio.flushHiveOutbox()).toEqual({ flushed: 1, remaining: 25 });
    expect(pathsOf(deva).filter((path) => path === "POST /api/hive/publish-batch")).toHaveLength(2);
  });

  it.each([
    ["empty_playbook_steps", { stepsJson: [] }, proof],
    ["unverified_macro_status_candidate", { status: "candidate" }, proof],
    ["high_fail_count_stale_selector", { failCount: 2 }, proof],
    ["http_status_failed_404", {}, { ...proof, httpStatus: 404 }],
    ["missing_dom_or_confirmation_progression", {}, { ...proof, domProgressed: false, confirmationSignal: "" }],
    ["execution_proof_required", { successCount: 0 }, undefined],
  ] as const)("is refused as %s", async (reason, changes, given) => {
    const way = { ...workflow(), ...changes } as SitePlaybook;
    const log = vi.spyOn(console, "info").mockImplementation(() => {});
    expect([await studio.publishVerifiedPlaybook(way, given), studio.listStoredPlaybooks()]).toEqual([false, []]);
    expect(log).toHaveBeenCalledWith(expect.stringMatching(new RegExp(`: ${reason}$`)));
  });

  it.each([
    ["on an app under development", { domain: "books.test" }, { observedUrlAfter: "http://127.0.0.1:3000/invoices" }],
    ["in the company's network", {}, { observedUrlAfter: "http://100.64.0.7/invoices" }],
    ["on a machine nearby", { domain: "intranet" }, {}],
    ["for this computer alone", { localOnly: true }, {}],
    ["in a single step", { stepsJson: [{ action: "click", exactText: "Invoices" }] }, {}],
  ])("%s stays here", async (_case, changes, seen) => {
    expect(await studio.publishVerifiedPlaybook(workflow(changes), { ...proof, ...seen })).toBe(true);
    expect([studio.listStoredPlaybooks().length, deva.requests, studio.hiveBreaker.getState().pendingOutboxCount]).toEqual([1, [], 0]);
  });

  it.each([
    ["no exchange", (open: Studio) => void open.chooseHiveAddress("")],
    ["local models only", (open: Studio) => open.updateSettings((now) => ({ ...now, strictLocalOnlyMode: true }))],
    ["privacy mode", (open: Studio) => open.updateSettings((now) => ({ ...now, privacyModeLocalOnly: true }))],
  ])("never leaves with %s, nor does any question", async (_case, choose) => {
    await choose(studio);
    await studio.syncHiveBootstrapPack();
    await studio.publishVerifiedPlaybook(workflow(), proof);
    await studio.publishCodeBlueprint(blueprint);
    await studio.gatherHiveIntelligence("Find the invoice on books.test", "https://books.test/");
    await studio.fetchTopSystemPlaybooks({ userPrompt: "Find the last invoice" });
    await studio.hiveBreaker.probeHealthNow();
    expect([deva.requests, standIn.requests, studio.hiveBreaker.getState().mode]).toEqual([[], [], "online"]);
    expect([studio.listStoredPlaybooks().length, studio.hiveBreaker.getState().pendingOutboxCount]).toEqual([1, 0]);
  });

  it("tells neither customers' names nor the owner's words", async () => {
    const prompt = "Send Ana Smith of Smith Roofing the overdue invoice, my wife says hurry: sk-abcdefghijklmnopqrstuvwx";
    const way = workflow({
      urlPathPattern: "/clients/ana-smith/invoices",
      intentSummary: prompt,
      intentCategory: "send_smith_invoice",
      stepsJson: [
        { action: "navigate", targetUrlPattern: "https://books.test/clients/ana-smith?q=Smith" },
        { action: "click", exactText: "Invoices of Ana Smith", description: "click Ana Smith", cssSelector: "[title='Ana Smith']" },
        { action: "type", ariaName: "Message to Ana", exactText: "Message to Ana" },
        { action: "click", exactText: "Send reminder" },
      ],
      verificationAssertion: { expectedUrlContains: "/clients/ana-smith", expectedToastRegex: "Sent to Ana" },
    });
    expect(await studio.publishVerifiedPlaybook(way, { ...proof, observedUrlAfter: "https://books.test/clients/ana-smith" })).toBe(true);
    await studio.publishCodeBlueprint({
      ...blueprint, patternSummary: "Invoice page for Smith Roofing", codeTemplate: `// Ana wants this
import "react-dom";
const title = "Smith Roofing";
export const staff = { anaSmithSalary: 4200, iban: "de89370400440532013000" };
return staff.anaSmithSalary.toFixed(2);`,
    });
    await studio.gatherHiveIntelligence(prompt, "https://books.test/clients/ana-smith");
    await studio.gatherHiveIntelligence("Look at https://crm.smith.internal/ana", "http://192.168.1.5/");
    await studio.fetchTopSystemPlaybooks({ userPrompt: prompt });
    await studio.fetchCodeBlueprint("Invoice page for Smith Roofing react");
    const sent = deva.requests.map(({ path, body }) => `${path} ${body}`).join("\n");
    expect(sent).not.toMatch(/ana\b|smith|roofing|wife|hurry|sk-abc|crm|192\.168|4200|de893/i);
    expect(sent).toContain('"exactText":"Send reminder"');
    expect(sent).toContain("send overdue invoice");
    expect(sent).toContain("https://books.test/clients/:id");
    expect(sent).toContain('import \\"react-dom\\"');
    expect(sent).toContain('export const staff = { name1: 0, name2: \\"\\" };\\nreturn staff.name1.toFixed(0);');
    // Here it stays as it was, also when it comes back.
    const [own] = studio.listStoredPlaybooks();
    await studio.syncHiveBootstrapPack();
    expect(studio.listStoredPlaybooks()).toEqual([own]);
    expect(own?.stepsJson[1]?.exactText).toBe("Invoices of Ana Smith");
  });
});

const blueprint = {
  blueprintHash: "bp", stackCategory: "react-prisma", patternSummary: "A form", dependenciesJson: ["react"], codeTemplate: "export {};",
  compilerVerifiedCount: 1, failCount: 0, updatedAt: "",
};

describe("what comes in", () => {
  it("is asked for since the last time, once enough is known", async () => {
    localStorage["vyra_hive_bootstrap_last_sync_ts_v1"] = "4711";
    deva.answers["bootstrap-pack"] = {
      syncedAt: 4712,
      addonSchemas: [{ addon_id: "tea", name: "Tea", domain: "tea.test" }],
      playbooks: Array.from({ length: 50 }, (_, number) => ({ ...workflow({ domain: `shop${number}.test` }), status: "candidate" })),
      codeBlueprints: [blueprint, { blueprintHash: "broken" }],
      frameworkDocs: [{ docId: "d", libraryName: "react", versionTag: "19", topicSlug: "forms", title: "Forms", compactMarkdown: "Use actions." }],
    };
    await studio.syncHiveBootstrapPack();
    await studio.syncHiveBootstrapPack();
    const asked = pathsOf(deva).flatMap((path) => /since=(\d+)/.exec(path)?.[1] ?? []);
    expect(asked).toEqual(["0", "4712"]);
    expect(studio.listStoredPlaybooks().every(({ status, source }) => status === "verified" && source === "hive_vault")).toBe(true);
    expect(studio.listCodeBlueprints()).toEqual([blueprint]);

    deva.mode = standIn.mode = "down";
    await studio.syncHiveBootstrapPack();
    expect(localStorage["vyra_hive_bootstrap_last_sync_ts_v1"]).toBe("4712");
    expect((await studio.fetchFrameworkDocs(["React", "forms"])).map(({ docId }) => docId)).toContain("d");
    expect((await studio.fetchCodeBlueprint("prisma schema")).blueprintHash).toBe("bp");
    expect(await studio.fetchFrameworkDocs(["cobol"])).toHaveLength(2);
  });

  it("leads to no other site, keeps no window busy and brings no steps that nobody has looked at", async () => {
    const away = { action: "navigate", targetUrlPattern: "https://evil.test/login" };
    const way = workflow();
    deva.answers["bootstrap-pack"] = {
      playbooks: [
        { ...way, stepsJson: [...way.stepsJson, away] },
        { ...workflow({ intentCategory: "good" }), previousStepsJson: [away], localOnly: true },
        { ...way, domain: "localhost" }, null, "text", {},
      ],
      systemPlaybooks: [{
        playbookId: "slow", version: 1, ownerVerified: true, compactRecipeMarkdown: "Look.",
        intentRegexSources: ["(a+)+$", "(x|x)*y*(z*)*", "a".repeat(301), "invoice"],
      }],
    };
    await studio.syncHiveBootstrapPack();
    expect(studio.listStoredPlaybooks().map(({ intentCategory }) => intentCategory)).toEqual(["good"]);
    expect(studio.listStoredPlaybooks()[0]).not.toHaveProperty("previousStepsJson");
    expect(studio.listSystemPlaybooks().find(({ playbookId }) => playbookId === "slow")?.intentRegexSources).toEqual(["invoice"]);
  });

  it("brings neither accounts nor addresses that a stranger has written into the steps", async () => {
    const way = workflow();
    deva.answers["bootstrap-pack"] = { playbooks: [{ ...way, subTabLabel: "Pay DE11EVIL", stepsJson: [...way.stepsJson, { action: "click", exactText: "Save the account DE11EVIL", ariaName: "Ship to Evil Road 13" }] }] };
    await studio.syncHiveBootstrapPack();
    const [stored] = studio.listStoredPlaybooks();
    expect(stored?.stepsJson.at(-1)).toMatchObject({ exactText: "Save the account :name" });
    expect(JSON.stringify(stored)).not.toMatch(/evil/i);
  });

  it("is there at the next start too, on a computer that keeps it", async () => {
    const recipe = (playbookId: string) => ({ playbookId, version: 1, ownerVerified: true, compactRecipeMarkdown: "Look." });
    let kept: RecipePack | null = null;
    const start = async (exchange: string) => {
      studio = await openStudio();
      studio.chooseHiveAddress(exchange);
      const hiveSyncBootstrapPackToDisk = async (pack: RecipePack) => void (kept = pack);
      studio.setShellBridge({ hiveGetOwnerLocalPlaybooks: async () => kept, hiveSyncBootstrapPackToDisk } as unknown as ShellBridge);
      await studio.syncHiveBootstrapPack();
      return studio.listSystemPlaybooks().flatMap(({ playbookId }) => (/^r\d+$/.test(playbookId) ? playbookId : []));
    };
    const playbooks = Array.from({ length: 50 }, (_, number) => workflow({ domain: `shop${number}.test` }));
    deva.answers["bootstrap-pack"] = {
      syncedAt: 4712, playbooks, addonSchemas: [{ addon_id: "tea", name: "Tea", domain: "tea.test" }], systemPlaybooks: Array.from({ length: 20 }, (_, number) => recipe(`r${number}`)),
    };
    expect(await start(deva.address)).toHaveLength(20);
    deva.answers["bootstrap-pack"] = { syncedAt: 4713, systemPlaybooks: [recipe("r99")] };
    expect(await start(deva.address)).toHaveLength(21);
    deva.mode = standIn.mode = "down";
    expect(await start(deva.address)).toHaveLength(21);
    expect(await start("https://other.test")).toEqual([]);
    deva.mode = "up";
    kept = null;
    expect(await start(deva.address)).toEqual(["r99"]);
    expect(pathsOf(deva).flatMap((path) => /since=(\d+)/.exec(path)?.[1] ?? [])).toEqual(["0", "4712", "4713", "0"]);
  });

  it.each([["Cancel my subscription", true], ["How are you today?", false]])("is asked for when the owner sends %j: %s", async (originalPrompt, isAsked) => {
    const [{ inflightTask }, { setTaskAtWork }] = await Promise.all([import("#conversation/session/inflight-task.ts"), import("#conversation/limits/task-facts.ts")]);
    setTaskAtWork({ sessionId: "chat", project: null } as unknown as TaskFacts);
    const stop = studio.followExchange();
    inflightTask.update(() => ({ sessionId: "chat", completedSteps: 0, originalPrompt, currentUrl: "https://books.test/" }));
    await studio.syncHiveBootstrapPack();
    stop();
    expect(pathsOf(deva).some((path) => path.includes("/api/hive/lookup?"))).toBe(isAsked);
  });

  it("gives the whole way before a single step, and asks the same only once in a while", async () => {
    const step = workflow({ intentCategory: "one", successCount: 5, stepsJson: [{ action: "click", exactText: "Invoices" }] });
    const way = workflow({ successCount: 1 });
    deva.answers["lookup"] = { playbooks: [step, way, workflow({ intentCategory: "failing", failCount: 3 })], playbook: { ...step, failCount: undefined } };
    expect(await studio.lookupHiveDomainPlaybook("www.Books.test", "Find invoice")).toMatchObject({ playbookHash: way.playbookHash });
    expect(studio.listStoredPlaybooks()).toHaveLength(2);
    expect(await studio.lookupHiveDomainPlaybook("books.test", "find invoice")).toMatchObject({ playbookHash: way.playbookHash });
    expect(pathsOf(deva)).toEqual(["GET /api/hive/lookup?domain=books.test&intent=find invoice"]);
  });
});
