// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { currentTask } from "#agent/task/take-task-facts.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { SignInState } from "../../in-page/sign-in/read-sign-in-state.ts";
import type { AgentTab, DockedBrowserAgent } from "../core/contract.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { chooseCredential } from "./choose-credential.ts";
import { nameSite } from "./page-auth-context.ts";
import { noteRefusedSignIn } from "./refused-sign-ins.ts";
import { signIn } from "./sign-in-flow.ts";
import { awaitSignInResult, judgeSignIn } from "./sign-in-result.ts";

/**
 * Hoisted, because vi.mock is moved above the imports and its factory needs this function to exist
 * by then.
 */
const vaultGetCredentials = vi.hoisted(() => vi.fn());
vi.mock("#platform/shell/shell-bridge.ts", () => ({ getShellBridge: () => ({ vaultGetCredentials }) }));
// No form is filled in by these tests. Those that get as far as signIn set its result themselves,
// and it isn't reset between tests.
vi.mock("./sign-in-flow.ts", () => ({ signIn: vi.fn() }));

/**
 * Fits a plain sign-in at shop.test; the tests change single fields of it. With updatedAt at 1, it
 * is older than any failure noted during a test, so it never passes for a newly saved password.
 */
const entry = { id: "v1", siteName: "Shop", url: "https://shop.test/", username: "ana", hasPassword: true, notes: "", updatedAt: 1 };
/**
 * Its controller is dropped at once, so this signal can't be aborted.
 */
const { signal } = new AbortController();

// Without void, the hook would return the mock, and Vitest calls a function returned from
// beforeEach as its cleanup.
beforeEach(() => void vaultGetCredentials.mockReset());

/**
 * An agent at the given address whose login flow only echoes the site name. A result of "✅ Shop"
 * therefore means that the automatic sign-in got as far as calling the flow, and null that it left
 * the page alone.
 */
function openAt(url: string) {
  const agent = createDockedBrowserAgent();
  agent.viewMode = "compact";
  agent.currentUrl = url;
  agent.waitForNetworkAndDomIdle = async () => {};
  agent.performVaultLoginFlow = async ({ siteName }) => `✅ ${String(siteName)}`;
  return agent;
}

// Each row gives the page, what differs from the plain entry, and the expected answer. The first
// two show that the path or the query may mark a sign-in page, in either case of letters; the rows
// with null each take away one condition.
it.each<[string, string, Partial<VaultEntry> & { originBlocked?: boolean }, string | null]>([
  ["a sign-in page", "https://shop.test/u/login", {}, "✅ Shop"],
  ["a sign-in page named behind the address", "https://shop.test/?next=/LOGIN", {}, "✅ Shop"],
  ["any other page", "https://shop.test/blog", {}, null],
  ["a site that failed before", "https://failed.test/login", {}, null],
  ["a server under development that failed before", "http://localhost:3000/login", { url: "http://localhost:3000/" }, "✅ Shop"],
  ["another server of the site", "https://blogs.shop.test/login", {}, null],
  ["another port", "https://shop.test:8443/login", {}, null],
  ["an old password", "https://shop.test/login", { needsPasswordUpdate: true }, null],
  ["no user name", "https://shop.test/login", { username: " " }, null],
  ["no password", "https://shop.test/login", { hasPassword: false }, null],
  ["a key", "https://shop.test/login", { entryType: "api_key" }, null],
  ["another site's login", "https://shop.test/login", { originBlocked: true }, null],
])("after a navigation, with %s", async (_case, url, change, result) => {
  const agent = openAt(url);
  // Both are marked for every row, yet localhost still expects a sign-in: a refusal there doesn't
  // count.
  for (const domain of ["failed.test", "localhost"]) noteRefusedSignIn(agent, domain);
  vaultGetCredentials.mockResolvedValue({ ...entry, ...change });
  expect(await agent.maybeAutoLoginAfterNavigation(url, signal)).toBe(result);
});

it("signs in by itself neither while the owner has the browser nor without his approval in safe mode", async () => {
  vaultGetCredentials.mockResolvedValue(entry);
  const agent = openAt("https://shop.test/login");
  agent.controlMode = "user";
  expect(await agent.maybeAutoLoginAfterNavigation("", signal)).toBeNull();
  // The vault isn't even asked while the owner has control. This relies on the reset before each
  // test.
  expect(vaultGetCredentials).not.toHaveBeenCalled();
  agent.controlMode = "agent";
  agent.safeMode = true;
  // The owner says no. The same entry and address would do without safe mode.
  agent.requestMandatoryApproval = async () => false;
  expect(await agent.maybeAutoLoginAfterNavigation("", signal)).toBeNull();
});

it("signs in by itself only where the owner wants something done, once others may have led there", async () => {
  vaultGetCredentials.mockResolvedValue(entry);
  const agent = openAt("https://shop.test/login");
  agent.vaultEntries = [entry];
  // Plays one session: the owner's words, then words from outside, then a task at work in it. The
  // task is shared by the whole module, so it is cleared even if the sign-in throws.
  const signInIn = async (sessionId: string, ownersWords: string) => {
    setPinnedPrompt(sessionId, ownersWords);
    noteOutsideWords(sessionId, "https://post.test/1", "Sign in to your shop.");
    setTaskAtWork({ ...currentTask(), sessionId });
    return agent.maybeAutoLoginAfterNavigation("", signal).finally(() => setTaskAtWork(null));
  };
  // Both sessions have read the same outside text; only the second owner speaks of shop.test. The
  // awaits run one after the other, so the two tasks never overlap.
  expect([await signInIn("letter", "When is the invoice due?"), await signInIn("shop", "Any new orders at shop.test?")]).toEqual([null, "✅ Shop"]);
});

it("signs nobody in to the profile of another account", async () => {
  const agent = createDockedBrowserAgent();
  const [bob, ana] = ["bob@x.test", "ana@x.test"].map((username) => ({ ...entry, id: username, username })) as [VaultEntry, VaultEntry];
  agent.vaultEntries = [bob, ana];
  // The tab's partition is bob's, while the login asked for is ana's.
  agent.addTab({ url: entry.url, partition: "persist:acct_bob__x_test" });
  // A failed navigation ends the flow before signIn, so the test sees just where it wanted to go
  // and for which account.
  const navigateToUrl = vi.fn(async () => ({ ok: false, error: "no host" }));
  agent.navigateToUrl = navigateToUrl;
  await agent.performVaultLoginFlow({ tool: "login", username: ana.username }, signal);
  expect(navigateToUrl).toHaveBeenCalledWith(entry.url, { expectedAccount: ana.username, signal });
});

it("signs in to one of several programs on a machine, each at its own port", async () => {
  const agent = createDockedBrowserAgent();
  const programs = [["Drive", "http://10.0.0.7:5000/"], ["Lights", "http://10.0.0.7:8123/"], ["Till", "http://localhost:3000/"]] as const;
  agent.vaultEntries = programs.map(([siteName, url]) => ({ ...entry, id: siteName, siteName, url, username: "admin" }));
  agent.findVaultEntry = async (query) => agent.vaultEntries.find(({ id, url }) => [id, url].includes(query)) ?? null;
  agent.readPageSnapshot = async () => "";
  // Moves the agent as a real navigation would; the flow reads currentUrl again afterwards.
  agent.navigateToUrl = async (url) => {
    agent.currentUrl = url;
    return { ok: true };
  };
  const signedInAt: string[] = [];
  vi.mocked(signIn).mockImplementation(async (_agent, { siteName }) => {
    // Notes the page at the moment of filling in, which tells a sign-in on the spot from one after
    // a navigation.
    signedInAt.push(`${siteName} at ${agent.currentUrl}`);
    return { kind: "signed-in" };
  });
  // Whatever is under development may have another port today.
  for (const [page, siteName] of [["http://10.0.0.7:8123/in", ""], ["http://10.0.0.7:5000/in", "Lights"], ["http://localhost:3001/in", "Till"]] as const) {
    agent.currentUrl = page;
    await agent.performVaultLoginFlow({ tool: "login", siteName }, signal);
  }
  // The first stays at /in, as the page is already that of Lights. The second is at port 5000 but
  // wants Lights, so the saved address at 8123 is opened, hence the bare slash. The third stays at
  // 3001: no entry is saved for that port, so Till, saved for 3000, may have moved there.
  expect(signedInAt).toEqual(["Lights at http://10.0.0.7:8123/in", "Lights at http://10.0.0.7:8123/", "Till at http://localhost:3001/in"]);
});

it("signs nobody in among the sign-ins of another company", async () => {
  const agent = createDockedBrowserAgent();
  // Makes Oak's project the open one; the check for another company applies only while a project
  // is open.
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Oak", projectName: "oak-desk", projectPath: "/work/oak-desk" });
  agent.vaultEntries = [entry];
  // The address fits the entry, but the tab belongs to the company "tea".
  agent.addTab({ url: entry.url, companyEntityId: "tea", partition: "persist:company_tea" });
  const navigateToUrl = vi.fn(async () => ({ ok: false, error: "no host" }));
  agent.navigateToUrl = navigateToUrl;
  await agent.performVaultLoginFlow({ tool: "login", username: "ana" }, signal);
  // "ana" is no e-mail address, so expectedAccount is empty and the check by account is skipped.
  // It is the company alone that sends the flow to a new page.
  expect(navigateToUrl).toHaveBeenCalledWith(entry.url, { expectedAccount: "", signal });
  // The hub is shared, and an open project would change what later tests see.
  projectHub.setProjectAside();
});

it("leaves a form that means more by the password, and asks about one only at the page that the password was saved for", async () => {
  const agent = createDockedBrowserAgent();
  // Saved for /login, while the agent stands at /remove on the same site.
  const saved = { ...entry, url: "https://shop.test/login" };
  const navigateToUrl = vi.fn(async () => ({ ok: true }));
  Object.assign(agent, { viewMode: "compact", currentUrl: "https://shop.test/remove", vaultEntries: [saved], findVaultEntry: async () => saved, readPageSnapshot: async () => "", navigateToUrl });
  const asked: boolean[] = [];
  // Stands in for a page with one form: it asks mayFillIn with isLast true and turns a reason into
  // "unfit", null into a sign-in.
  vi.mocked(signIn).mockImplementation(async (_agent, _entry, _signal, mayFillIn) => {
    const reason = await mayFillIn?.({ cameFrom: "", sendsTo: [], alsoSends: [], presets: [], says: "" }, true);
    return reason ? { kind: "unfit", reason } : { kind: "signed-in" };
  });
  // push returns the new length, so the first call gets a reason against the form and later ones
  // get null.
  const mayFillIn = async (_form: unknown, mayAsk: boolean) => (asked.push(mayAsk) === 1 ? "it removes the shop" : null);
  expect(await agent.performVaultLoginFlow({ tool: "login" }, signal, { mayFillIn })).toMatchObject({ outcome: "done" });
  // At /remove the question is held back, false in spite of isLast. Then the saved address is
  // opened, and there the second try may ask.
  expect([asked, navigateToUrl.mock.calls.map(([address]: unknown[]) => address)]).toEqual([[false, true], [saved.url]]);
});

it("tells the owner in a whole sentence what the site wants of him", async () => {
  const agent = createDockedBrowserAgent();
  Object.assign(agent, { viewMode: "compact", currentUrl: entry.url, vaultEntries: [entry], readPageSnapshot: async () => "" });
  vi.mocked(signIn).mockResolvedValue({ kind: "owner" });
  // The reason is the summary without its leading sign, so it can stand alone as a sentence.
  expect(await agent.performVaultLoginFlow({ tool: "login", username: "ana" }, signal)).toMatchObject({ reason: '"Shop" as ana: the site wants a code, an approval or a human now.' });
});

it("tries another account where the site has refused one", async () => {
  const agent = createDockedBrowserAgent();
  agent.viewMode = "compact";
  agent.currentUrl = entry.url;
  const [bob, ana] = ["bob", "ana"].map((username) => ({ ...entry, id: username, username })) as [VaultEntry, VaultEntry];
  agent.vaultEntries = [bob, ana];
  agent.waitForNetworkAndDomIdle = async () => {};
  agent.readPageSnapshot = async () => "";
  // An empty reason is what a site leaves that refuses without a word.
  vi.mocked(signIn).mockResolvedValue({ kind: "refused", reason: "" });
  // As JSON, a plain string and a step result can be searched alike: a held-back repetition comes
  // as a string, a real try as an object.
  const login = async (username: string) => JSON.stringify(await agent.performVaultLoginFlow({ tool: "login", username }, signal));
  // The order matters. Bob's failure is kept under his own entry, so ana is still tried though the
  // domain is marked. Bob's second try is held back, as neither the owner's words nor the saved
  // password has changed.
  expect([await login("bob"), await login("ana"), await login("bob")]).toEqual([
    expect.stringContaining("refused the saved sign-in"), expect.stringContaining("refused the saved sign-in"), expect.stringContaining("Don't try it again: ask"),
  ]);
});

// Each code is written differently, but 482913 is what has to be typed. The two flags say whether
// the code still stands in the page afterwards and whether that counts as success.
it.each([
  ["has gone on by itself", " 482-913 ", false, true],
  ["still shows the code", "G-482913.", true, false],
  ["gets it alone, out of its message", "Your code is 482 913. Never share it.", false, true],
])("a one-time code that is typed into a page that %s", async (_case, code, isStanding, ok) => {
  const agent = openAt("https://shop.test/code");
  const typing = vi.fn(async () => true);
  agent.sendNativeTrustedText = typing;
  // One answer per script call in the page, taken from the front. A change in the number or order
  // of those calls in the code under test shifts the answers.
  const answers = [{ x: 20, y: 20, hasSubmit: true }, null, { problem: "The page has changed." }, isStanding];
  agent.execScriptInPage = async () => ({ ok: true, value: answers.shift() });
  expect(await agent.injectEphemeral2FACode(code)).toMatchObject({ ok });
  // Holds in the failing row too: there the code was typed but the page didn't take it.
  expect(typing).toHaveBeenCalledWith(expect.objectContaining({ text: "482913" }), expect.anything());
});

it("chooses the credential that is meant", async () => {
  // Built to be ambiguous: v1 and v2 share a name on different sites, v3 and v4 share name and
  // site, v5 and v6 share only the site.
  const logins: VaultEntry[] = [
    { ...entry, siteName: "Saved Website", url: "https://bank.test/" },
    { ...entry, id: "v2", siteName: "Saved Website", url: "https://shop.test/" },
    { ...entry, id: "v3", siteName: "Mail", url: "https://mail.test/", username: "ann@mail.test" },
    { ...entry, id: "v4", siteName: "Mail", url: "https://mail.test/", username: "bob@mail.test" },
    { ...entry, id: "v5", siteName: "Photos", url: "https://photos.test/", username: "teatime" },
    { ...entry, id: "v6", siteName: "More photos", url: "https://photos.test/", username: "oakhouse" },
  ];
  const agent = openAt("https://shop.test/login");
  agent.getCompanyScopedVaultEntries = () => logins;
  agent.findVaultEntry = async (query) => logins.find(({ id, siteName, url }) => [id, siteName, url].includes(query)) ?? null;
  // Gives the id of the chosen entry, or else the text of the problem, so that both can be
  // compared as strings.
  const choose = async (named: string, url: string, account = "") => {
    const choice = await chooseCredential(agent, { named, url, account });
    return "entry" in choice ? choice.entry.id : choice.problem;
  };
  // The name fits v1 and v2; the page decides between them.
  expect(await choose("Saved Website", "https://shop.test/login")).toBe("v2");
  expect(await choose("", "https://bank.test/login")).toBe("v1");
  // An id settles it, even on the page of another site.
  expect(await choose("v4", "https://shop.test/")).toBe("v4");
  // The name outweighs the page, which has a login of its own. With two accounts left, it asks
  // rather than picks.
  expect(await choose("Mail", "https://shop.test/")).toMatch(/^🖐️ Multiple saved Vault logins exist for "mail.test" \(ann@mail.test, bob@mail.test\)/);
  // The case of an account's letters makes no difference.
  expect(await choose("Mail", "https://shop.test/", "Bob@mail.test")).toBe("v4");
  // The part before the @ is enough.
  expect(await choose("Mail", "https://shop.test/", "ann")).toBe("v3");
  // "Mail" is found inside a longer phrase. "my login" holds no saved name, so the page decides,
  // which gives v2.
  expect([await choose("my Mail login", "https://shop.test/", "ann"), await choose("my login", "https://shop.test/")]).toEqual(["v3", "v2"]);
  // An unknown account is never replaced by another one of the same site.
  expect(await choose("Mail", "https://shop.test/", "eve@mail.test")).toMatch(/^No saved credentials for "eve@mail.test"/);
  expect(await choose("", "https://photos.test/")).toMatch(/^🖐️ Several sign-ins are saved for photos.test \(teatime, oakhouse\)/);
  expect(await choose("", "https://photos.test/", "oakhouse")).toBe("v6");
  // A name that isn't saved doesn't fall back to the login of the page, v2. The list names Mail
  // once, though two entries bear that name.
  expect(await choose("Bakery", "https://shop.test/")).toMatch(/^No saved credentials for "Bakery".*Saved are Saved Website, Mail, Photos/);
});

it("uses no sign-in that the owner doesn't want, unless he presses the button himself", async () => {
  const logins = ["office", "mia"].map((name): VaultEntry => ({ ...entry, id: name, username: `${name}@hale.test` }));
  const agent = openAt("https://shop.test/login");
  agent.getCompanyScopedVaultEntries = () => logins;
  agent.findVaultEntry = async (query) => logins.find(({ id, url }) => [id, url].includes(query)) ?? null;
  const choose = (named = "", account = "") => chooseCredential(agent, { named, url: "https://shop.test/login", account });
  // Holds only as long as this task is at work.
  setTaskAtWork({ ...currentTask(), avoidedAccounts: ["office@hale.test"] });
  // Two logins fit the page, but with the office left out there is just one, so nothing has to be
  // asked.
  expect(await choose()).toMatchObject({ entry: { id: "mia" } });
  const refused = { problem: expect.stringContaining("doesn't want office@hale.test to be used") };
  // Naming the entry or its account doesn't lift the ban.
  expect([await choose("office"), await choose("", "office@hale.test")]).toEqual([refused, refused]);
  // Takes mia away. The banned login is now the only one, and it is still refused rather than used
  // for want of another.
  logins.pop();
  expect(await choose()).toEqual(refused);
  // No task at work means that the owner acts himself, so the ban no longer applies.
  setTaskAtWork(null);
  expect(await choose("office")).toMatchObject({ entry: { id: "office" } });
});

it("tells how a sign-in went", () => {
  // A page that has moved on with nothing left to do; each case below changes only what it is
  // about.
  const landed: SignInState = { isSameForm: false, hasPasswordField: false, needsOwner: false, refusal: "", httpStatus: 200, isAtWork: false };
  const kindOf = (change: Partial<SignInState>, earlier = "") => judgeSignIn({ ...landed, ...change }, earlier).kind;
  // "Wrong password" counts even away from the form, because plainRefusal knows it. "Login failed"
  // counts on the same form only if it is new: where it stood there before the try, the result is
  // "unclear".
  expect([
    kindOf({}), kindOf({ needsOwner: true }), kindOf({ hasPasswordField: true }), kindOf({ httpStatus: 403 }), kindOf({ refusal: "Wrong password" }),
    kindOf({ isSameForm: true }), kindOf({ isSameForm: true, refusal: "Login failed" }), kindOf({ isSameForm: true, refusal: "Login failed" }, "Login failed"),
  ]).toEqual(["signed-in", "owner", "refused", "refused", "refused", "unclear", "refused", "unclear"]);
});

// The first change goes to the agent, the second to the tab. The last two rows differ in adopt
// alone, which turns a vanished tab from a failure into a success.
it.each<[string, Partial<DockedBrowserAgent>, Partial<AgentTab>, string]>([
  ["the owner takes over", { controlMode: "user" }, {}, "stuck"],
  ["he opens real Chrome", { viewMode: "chrome" }, {}, "stuck"],
  ["he closes the tab", { tabs: [] }, {}, "stuck"],
  ["the site closes its window", { tabs: [] }, { adopt: 7 }, "signed-in"],
])("when %s in the middle, the page in front doesn't count", async (_case, change, popup, kind) => {
  const agent = openAt("https://shop.test/");
  const tab = { id: "t", url: "", title: "", partition: "", ...popup };
  // The change is assigned last, so a row with empty tabs overrides the list that holds the tab.
  Object.assign(agent, { tabs: [tab] }, change);
  // Every row ends in the first round of the loop, before the page is read.
  expect(await awaitSignInResult(agent, { isInChrome: false, tab, frame: [], before: null }, signal)).toMatchObject({ kind });
});

// The words for signing in are cut off at either end of the title. If nothing is left, the host
// serves as the name, and without an address "Website Login". The third argument adds such words
// in the page's language: with "Inloggen", "Inloggen | Acme" becomes "Acme".
it("names a site as its owner would", () => {
  expect([
    nameSite("https://portal.test/login", "Acme Portal - Sign in to your account"), nameSite("https://portal.test/", "Log in | Acme"),
    nameSite("https://portal.test/login", "Acme – Login"), nameSite("https://quotes.test/", "Sign in to Hartwood Quotes"),
    nameSite("https://google.com/", "Sign in"), nameSite("https://portal.test/", ""), nameSite("", ""),
    nameSite("https://portal.test/", "Login"), nameSite("https://portal.test/", "Inloggen | Acme", ["Inloggen"]), nameSite("https://portal.test/", "Anmelden", ["Anmelden"]),
  ]).toEqual(["Acme Portal", "Acme", "Acme", "Hartwood Quotes", "Google Account", "portal.test", "Website Login", "portal.test", "Acme", "portal.test"]);
});
