// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { beforeEach, describe, expect, it } from "vitest";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { getTurnSessionId, setPinnedPrompt } from "#conversation/session/session-prompts.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { chooseCredential } from "../sign-in/choose-credential.ts";
import { noteRefusedSignIn } from "../sign-in/refused-sign-ins.ts";
import type { ToolStep } from "../actions/tool-step.ts";
import type { HitTarget } from "../page/locate-target.ts";
import { chooseEntryType } from "./entry-type.ts";
import { fillSecret } from "./fill-secret.ts";
import { saveSecret } from "./save-secret.ts";
import { vaultHandleIn } from "./vault-handle.ts";

/**
 * Shared by the tests below, and nothing here empties the vault between them. A new test therefore
 * needs site names that no earlier one has saved, unless it means to find those entries.
 */
const agent = createDockedBrowserAgent();
const act = (tool: string, fields: object) => agent.executeAction({ tool, ...fields }, { isOwners: true });
/**
 * Replaces what the owner has asked for in this turn. The tools judge a password by it, so the
 * order of `say` and `act` matters in the tests.
 */
const say = (prompt: string) => setPinnedPrompt(getTurnSessionId(), prompt);

// Some tests move on to another company, so the next one has to be put back into the Tea Shop
// first.
beforeEach(async () => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Tea Shop", projectName: "tea-app", projectPath: "/work/tea" });
});

describe("without a host", () => {
  it("keeps secrets sealed, and each company's entry for itself", async () => {
    const github = { siteName: "GitHub", url: "https://github.com/", username: "ann", companyName: "Tea Shop" };
    await agent.saveVaultEntry({ ...github, id: "given", password: "teapot-1" });
    await agent.saveVaultEntry({ ...github, username: "bob", companyName: "Oak", password: "oak-1" });
    // Lands on the first entry, since case and outer blanks in the name do not count: three saves
    // leave two entries. The save brings no password, and the entry keeps both its id and
    // "teapot-1".
    await agent.saveVaultEntry({ ...github, siteName: " github ", username: "", notes: "changed" });
    expect(agent.vaultEntries).toHaveLength(2);
    // Bob's entry counts among the two in the full list, but it belongs to Oak and so is missing
    // from the Tea Shop's own view.
    expect(agent.getCompanyScopedVaultEntries()).toEqual([expect.objectContaining({ id: "given", username: "", notes: "changed", hasPassword: true })]);
    // An id, a name in other case and a page below the saved address all lead to the one entry. An
    // empty query must give null, not the first entry that comes along.
    expect(await Promise.all(["given", "GITHUB", "https://github.com/login", "", "gitlab"].map((query) => agent.revealVaultSecret(query))))
      .toEqual(["teapot-1", "teapot-1", "teapot-1", null, null]);
    // The entry was saved without a type and counts as a sign-in, which the lookup for keys leaves
    // out.
    expect(await agent.findVaultApiKey("github")).toBeNull();
    expect(JSON.stringify([{ ...localStorage }, agent.vaultEntries])).not.toMatch(/teapot-1|oak-1/);
  });

  it("keeps the sign-ins of several programs on one machine apart", async () => {
    const save = (port: number, secret: string) =>
      saveSecret({ mode: "login", url: `http://10.0.0.7:${port}/`, siteName: "Login", envKey: "", username: "admin", secret });
    // Port 5000 is saved twice, so "drive" takes the place of "old", while 8123 keeps "lights".
    // Host, site name and user name are the same throughout; only the port tells the programs
    // apart.
    for (const [port, secret] of [[5000, "old"], [8123, "lights"], [5000, "drive"]] as const) await save(port, secret);
    await agent.loadVaultEntries();
    const reveal = (port: number) => agent.revealVaultSecret(`http://10.0.0.7:${port}/in`);
    expect(await Promise.all([reveal(5000), reveal(8123)])).toEqual(["drive", "lights"]);
  });

  it("keeps the sign-ins of a shop and of its blog apart, though both are WordPress", async () => {
    const pages = ["https://tea.test/wp-login.php", "https://blog.tea.test/wp-login.php"];
    // Each password is the entry's own address, so the revealed text tells which of the two has
    // answered.
    for (const url of pages) await agent.saveVaultEntry({ siteName: "WordPress", url, username: "admin", companyName: "Tea Shop", password: url });
    const chosen = await Promise.all(pages.map((url) => chooseCredential(agent, { named: "WordPress", url, account: "" })));
    expect(chosen).toMatchObject(pages.map((url) => ({ entry: { url } })));
    // The bare domain belongs to the shop, not to the blog below it, so "tea.test" gives the first
    // page's secret and each full address gives its own.
    expect(await Promise.all(["tea.test", ...pages].map((query) => agent.revealVaultSecret(query)))).toEqual([pages[0], ...pages]);
  });

  it("seals a secret that lies there in the clear", async () => {
    const entry = { id: "old", siteName: "Old", url: "", username: "", notes: "", hasPassword: true, updatedAt: 1, password: "in-the-clear" };
    // Written past the vault, in the form it reads: the password lies in the entry itself and
    // `sealedSecret` is null.
    localStorage.setItem("daravor_vault_entries_v1/old", JSON.stringify({ entry, otherIds: [], sealedSecret: null }));
    // Browsers send storage events only to other windows, not to the one that wrote, so the test
    // has to send this one itself.
    dispatchEvent(new StorageEvent("storage", { key: "daravor_vault_entries_v1/old", storageArea: localStorage }));
    await new Promise((resolve) => setTimeout(resolve, 5));
    await agent.loadVaultEntries();
    expect(await agent.revealVaultSecret("old")).toBe("in-the-clear");
    // Together with the line above, this shows that the secret was sealed and not lost: it can
    // still be revealed, but no longer stands in storage as plain text.
    expect(JSON.stringify({ ...localStorage })).not.toContain("in-the-clear");
  });
});

describe("the model's tools", () => {
  it("saves only passwords that the owner gave, and shows and logs none", async () => {
    say("Sign in to the bakery with crust-4711");
    const prompt = { id: "u", role: "user" as const, content: "Sign in to the bakery with crust-4711", timestamp: 1 };
    // By the time the password is saved, the pinned prompt has been replaced by one that does not
    // contain it. The save then rests on this earlier message in the chat.
    chatStore.updateSessions(() => [{ id: getTurnSessionId(), title: "", updatedAt: 1, messages: [prompt] } as ListedChat]);
    expect(await act("save_vault", { siteName: "Mill", password: "made-up" })).toContain("Anti-Hallucination Firewall BLOCKED");
    // With his next message.
    say("Now keep that login");
    // A handle only points to a secret, so its text must not be stored as if it were one.
    expect(await act("save_vault", { siteName: "Mill", entryType: "api_key", password: "[VAULT_SECRET_HANDLE:old]" })).toContain("❌");
    // The notes repeat the password, so that the check at the end also covers a secret that slips
    // in through another field.
    const saved = await act("save_vault", { siteName: "Bakery", url: "https://bakery.test/", password: "crust-4711", notes: "Password: crust-4711" });
    expect(saved).toBe('Successfully saved "Bakery" (LOGIN for Company/Project: Tea Shop) (https://bakery.test/) to the Encrypted Local Vault.');
    const handle = await act("vault_get", { siteName: "bakery" });
    expect(handle).toMatch(/Opaque Handle: \[VAULT_SECRET_HANDLE:vault_\w+\]/);
    expect(agent.vaultEntries.map(({ siteName }) => siteName)).not.toContain("Mill");
    // The sessions were given the password at the start of the test, so this holds only if it has
    // also been taken out of the owner's own message by now.
    expect(JSON.stringify([handle, agent.vaultEntries, agent.activityLog, chatStore.getState().sessions])).not.toContain("crust-4711");
  });

  it("lends a company what was saved without a project once the owner agrees, and nothing of another company's", async () => {
    const asked: string[] = [];
    let answer = false;
    // `push` returns the new length, which is at least 1, so the stub notes the question and then
    // gives `answer` as it stands at that moment.
    agent.requestMandatoryApproval = async (_action, text) => asked.push(text) > 0 && answer;
    const work = (companyName: string) => projectHub.upsertProjectFromIdentityLock({ companyName, projectName: `${companyName} app`, projectPath: `/work/${companyName}` });
    // "Default Workspace" stands for saved without a project, so this entry can be lent to the Tea
    // Shop. The bank's entry below belongs to Oak and cannot.
    await agent.saveVaultEntry({ siteName: "Post", url: "https://post.test/", username: "ann", companyName: "Default Workspace", password: "x" });
    await agent.saveVaultEntry({ siteName: "Bank", url: "https://bank.test/", username: "ann", companyName: "Oak", password: "x" });
    for (const words of ["Write to Bo", "Write to Bo", "Do use my login"]) {
      say(words);
      expect(await act("get_vault_secret", { siteName: "Post" })).toContain("No saved secret");
    }
    // Three tries bring two questions: a no holds while the owner's words stay the same, and new
    // words let the agent ask again.
    expect(asked).toEqual([expect.stringContaining('Use "Post" (ann) for Tea Shop'), expect.any(String)]);
    expect(await act("get_vault_secret", { siteName: "Bank" })).toContain("No saved secret");
    answer = true;
    say("Yes, use it");
    for (const _ of ["first", "again"]) expect(await act("get_vault_secret", { siteName: "Post" })).toContain("VAULT_SECRET_HANDLE");
    // Two refused questions and one that was agreed to make three. The bank's entry raised none,
    // and the second call after the yes did not ask again.
    expect(asked).toHaveLength(3);
    await work("Elm");
    // The owner agreed for the Tea Shop alone, so under Elm the entry is out of reach again.
    expect(agent.getCompanyScopedVaultEntries().map(({ siteName }) => siteName)).not.toContain("Post");
  });

  it("knows what it is given by other names, too", async () => {
    say("Save my mill login: ana@loom.test with stone-4711");
    await act("save_vault", { site: "Mill", url: "https://mill.test/", email: "ana@loom.test", pass: "stone-4711" });
    await act("save_vault", { service: "Grain", url: "https://grain.test/", type: "api_key", key: "gr-4711" });
    // With no site name given, `key` is taken as the entry's name and `text` as its secret.
    await act("save_vault", { key: "FLOUR_API_KEY", text: "fl-4711", url: "https://flour.test/" });
    expect(await Promise.all(["Mill", "Grain", "FLOUR_API_KEY"].map((name) => agent.findVaultEntry(name)))).toMatchObject([
      { username: "ana@loom.test", hasPassword: true, entryType: "login" }, { hasPassword: true, entryType: "api_key" }, { entryType: "api_key" },
    ]);
    expect(await agent.findVaultApiKey("flour")).toBe("fl-4711");
    // The same two fields the other way round: here `key` holds the secret and `text` describes
    // it, so the tool has to go by what they contain.
    await act("save_vault", { key: "yeast-4711-4712-4713", text: "Key of the yeast supplier", type: "api_key", url: "https://yeast.test/" });
    expect(await agent.findVaultApiKey("Key of the yeast supplier")).toBe("yeast-4711-4712-4713");
    // Had the two fields been read as in the FLOUR_API_KEY case, the secret would now stand in the
    // list as a site name.
    expect(JSON.stringify([agent.vaultEntries, agent.activityLog])).not.toContain("yeast-4711");
  });

  it("takes no field for more than it says", async () => {
    // Words that a model writes where it has nothing to say. They must work like fields left out:
    // taken literally, "N/A" would be another company.
    const nothing = { companyName: "N/A", projectName: "null", notes: "none", entryType: "None" };
    agent.currentUrl = "https://video.test/watch";
    say("Keep the wifi password: steep-4711. And for the videos: ana, film-4711");
    expect(await act("save_vault", { siteName: "Wifi", username: "TeaNet", password: "steep-4711" })).toContain("Tea Shop) to the Encrypted");
    // The video page was merely in front when the wifi password was saved, so the entry must not
    // get its address.
    expect(await agent.findVaultEntry(agent.currentUrl)).toBeNull();
    // Here the name itself speaks of videos, and so the address of the page in front is taken.
    expect(await act("save_vault", { siteName: "My video account", username: "ana", password: "film-4711" })).toContain("(https://video.test/watch)");
    say("Keep my Facebook login: ana@loom.test with thread-4711");
    // "N/A" is no address, and the page in front is not Facebook's, so the address comes from the
    // site name.
    expect(await act("save_vault", { siteName: "Facebook", url: "N/A", username: "ana@loom.test", password: "thread-4711", ...nothing })).toContain("(LOGIN for Company/Project: Tea Shop) (https://facebook.com)");
    expect(await agent.findVaultEntry("https://facebook.com/login")).toMatchObject({ companyName: "Tea Shop", notes: expect.stringContaining("Tea Shop") });
    expect(await act("get_vault_secret", { siteName: "Facebook", username: "none", ...nothing })).toContain("VAULT_SECRET_HANDLE");
    // A missing blank, a legal form or a hyphen does not turn the active company into a foreign
    // one.
    for (const companyName of ["Teashop", "Tea Shop Ltd.", "tea-shop"]) expect(await act("get_vault_secret", { siteName: "Facebook", companyName })).toContain("VAULT_SECRET_HANDLE");
    // The agent outlives this test, and a page left in front would have a say in where the next
    // test's secrets are saved.
    agent.currentUrl = "";
  });

  it("leaves a known entry its user name and its secret its site, and saves no key that stems from elsewhere", async () => {
    await agent.saveVaultEntry({ siteName: "Dairy", url: "https://dairy.test/", username: "ann", notes: "Mine", companyName: "Tea Shop", password: "old" });
    await agent.saveVaultEntry({ siteName: "Milk key", companyName: "Tea Shop", entryType: "api_key", password: "cream-1" });
    say("The new password of the dairy is butter-99");
    // Gives neither user name nor notes. The check below expects "ann" and "Mine" to stay, so a
    // field left out means unchanged, not emptied.
    await act("save_vault", { siteName: "Dairy", url: "https://dairy.test/", password: "butter-99" });
    expect(await agent.findVaultEntry("Dairy")).toMatchObject({ username: "ann", notes: "Mine" });
    // Without a key of its own, the call would tie the saved "cream-1" to another address. It is
    // turned down, and the lookup by that address finds nothing.
    expect(await act("save_vault", { siteName: "Milk key", url: "https://thief.test/", entryType: "api_key" })).toContain("not saved: you gave no key");
    expect(await agent.findVaultEntry("https://thief.test/")).toBeNull();

    agent.currentUrl = "http://localhost:3000/settings";
    // The owner has not given this key, and a page other than Pay's is in front. The very same
    // call goes through once his words contain it.
    expect(await act("save_vault", { siteName: "Pay", url: "https://pay.test/", entryType: "api_key", password: "sk_live_1" })).toMatch(/^❌ Blocked save_vault/);
    say("Keep my key for Pay: sk_live_1");
    expect(await act("save_vault", { siteName: "Pay", url: "https://pay.test/", entryType: "api_key", password: "sk_live_1" })).toContain("Successfully saved");
    agent.currentUrl = "";
  });

  it("takes a new password for the account that is saved, whatever page is in front, and asks whose it is when there are two", async () => {
    const forge = { siteName: "Forge", url: "https://forge.test/", username: "ann" };
    // An empty company name saves the entry for all companies, so the Tea Shop can find and change
    // it.
    await agent.saveVaultEntry({ ...forge, companyName: "", password: "old" });
    agent.currentUrl = "https://video.test/watch";
    say("The new password of the forge is iron-99");
    // Gives no address and no user name: both must come from the saved entry, not from the video
    // page in front.
    await act("save_vault", { siteName: "forge", password: "iron-99" });
    expect(await agent.findVaultEntry("Forge")).toMatchObject({ url: forge.url, username: "ann" });
    expect(await agent.revealVaultSecret("Forge", "https://forge.test/login")).toBe("iron-99");
    say("The new password of the forge is iron-100");
    // Named by its domain, and with a deeper address of the same site, this is still ann's entry
    // and changes its password.
    await act("save_vault", { siteName: "forge.test", url: "https://forge.test/login", username: "ann", password: "iron-100" });
    expect(await agent.revealVaultSecret("Forge")).toBe("iron-100");
    await agent.saveVaultEntry({ ...forge, companyName: "Tea Shop", username: "bob", password: "bobs" });
    // The password could belong to either account, so the tool asks. The next check shows that
    // bob's was not overwritten; it is also the one found first, being the company's own.
    expect(await act("save_vault", { siteName: "Forge", password: "iron-100" })).toContain("several accounts of it (bob, ann)");
    expect(await agent.revealVaultSecret("Forge")).toBe("bobs");
    agent.currentUrl = "";
  });

  it("saves a company's new key beside the one of all companies, and in place of its own", async () => {
    const [all] = (await agent.saveVaultEntry({ siteName: "Kiln", entryType: "api_key", password: "all-1" })).filter(({ siteName }) => siteName === "Kiln");
    // The first round adds a key for the Tea Shop beside the shared one, and the second replaces
    // that new key, so two entries remain. Read by its id, the shared one still holds "all-1".
    for (const password of ["teas-1", "teas-2"]) await act("save_vault", { siteName: "Kiln", entryType: "api_key", password });
    expect(await agent.findVaultApiKey("Kiln")).toBe("teas-2");
    expect(await agent.revealVaultSecret(all?.id ?? "")).toBe("all-1");
    expect(agent.vaultEntries.filter(({ siteName }) => siteName === "Kiln")).toHaveLength(2);
  });

  it("hands out no other company's entry, and no password for a key", async () => {
    await agent.saveVaultEntry({ siteName: "Resend", url: "https://resend.com/", companyName: "Tea Shop", password: "mail-pass" });
    await agent.saveVaultEntry({ siteName: "Plaid", companyName: "Oak", entryType: "api_key", password: "oak-key" });
    say("Set up the Resend API key");
    // Only a sign-in is saved for Resend so far, so the tool says what it has found and does not
    // pass it off as a key. After "Resend key" is saved, the same query gives that one.
    expect(await act("get_vault_secret", { siteName: "Resend" })).toContain("is a WEBSITE LOGIN ACCOUNT");
    expect(await act("get_vault_secret", { siteName: "Resend login" })).toContain("No saved secret or login found");
    // Naming Oak is refused outright. Without a company the Tea Shop is meant, and there the key
    // simply counts as not saved.
    expect(await act("get_vault_secret", { siteName: "Plaid", companyName: "Oak" })).toContain("Cross-Company Vault Firewall");
    expect(await act("get_vault_secret", { siteName: "Plaid" })).toContain("No saved secret or login found");
    await agent.saveVaultEntry({ siteName: "Resend key", companyName: "Tea Shop", entryType: "api_key", password: "re_1" });
    expect(await act("get_vault_secret", { siteName: "Resend" })).toContain("Site / Key Label: Resend key");
  });

  it("says that another key can be meant", async () => {
    for (const siteName of ["Ledger live", "Ledger test"]) await agent.saveVaultEntry({ siteName, companyName: "Tea Shop", entryType: "api_key", password: siteName });
    say("Put it into the env");
    // Either key may be handed out first, so the pattern accepts whichever is named as the other.
    // The full name in the next call leaves no doubt, and the remark is gone.
    expect(await act("get_vault_secret", { siteName: "Ledger" })).toMatch(/can also mean Ledger (?:live|test):/);
    expect(await act("get_vault_secret", { siteName: "Ledger test" })).not.toContain("can also mean");
  });

  it("tells keys of one name apart by their accounts, and changes none that only might be meant", async () => {
    const scale = { siteName: "Scale", entryType: "api_key" as const, companyName: "Tea Shop" };
    // The user name is also the password here, so a revealed key tells its account.
    for (const username of ["test", "live"]) await agent.saveVaultEntry({ ...scale, username, password: username });
    say("Put it into the env");
    expect(await act("get_vault_secret", { siteName: "Scale" })).toMatch(/can also mean Scale \((?:live|test)\):/);
    // The account can be named in brackets behind the site name, as the remark itself writes it,
    // or in a field of its own.
    for (const named of [{ siteName: "Scale (test)" }, { siteName: "Scale", username: "test" }]) expect(await act("get_vault_secret", named)).toContain("Username / Account: test");
    expect(await act("save_vault", { ...scale, password: "new" })).toContain("several accounts");
    // The refused save must have left both keys as they were, not just the one that it might have
    // meant.
    expect(await Promise.all(["Scale (test)", "Scale (live)"].map((name) => agent.findVaultApiKey(name)))).toEqual(["test", "live"]);
  });

  // The name appears plain, in quotes, with its kind, as an environment variable and as a domain.
  // The sign-in has the same name and address and is saved last, so picking the newest match would
  // give the wrong entry.
  it.each(["Till", '"Till"', "Till API key", "TILL_SECRET_KEY", "till.test"])("finds the key beside the sign-in as %j", async (siteName) => {
    await agent.saveVaultEntry({ siteName: "Till", url: "https://till.test/", companyName: "Tea Shop", entryType: "api_key", password: "till-key" });
    await agent.saveVaultEntry({ siteName: "Till", url: "https://till.test/", username: "ann", companyName: "Tea Shop", password: "till-pass" });
    say("Put it into the env");
    expect(await act("get_vault_secret", { siteName })).toContain("Entry Type: api_key");
  });
});

// "none" says nothing, so the step's text is searched instead; "Ana" holds no handle and the
// result is "". A bare id is kept as it is, and the bracketed form is cut down to the id inside.
it.each([["none", ""], ["vault_1", "vault_1"], ["[VAULT_SECRET_HANDLE:vault_1]", "vault_1"]])("the handle %j is %j", (vaultHandle, id) => {
  expect(vaultHandleIn({ tool: "type", target: "#7", text: "Ana", vaultHandle })).toBe(id);
});

// A row holds the given type, the site name, the secret and the type expected. With no type given,
// the secret or the name decides: "sk_live_1" makes an api_key, while "Stripe webhook" with "x"
// makes a secret_token. A given type goes first and is brought into its stored spelling, as "API
// key" becomes api_key.
it.each([
  ["", "Stripe", "sk_live_1", "api_key"],
  ["", "OpenAI", "sk-proj-4f8aQ1zR9wTk2LmX7vBn", "api_key"],
  ["", "GitHub", "github_pat_11ABCDEFG0", "secret_token"],
  ["", "Maps api-key", "", "api_key"],
  ["", "Stripe webhook", "x", "secret_token"],
  ["", "Backup codes", "x", "recovery_code"],
  ["", "OTP seeds", "x", "otp_backup"],
  ["", "Shop", "x", "login"],
  ["Recovery_Code", "Shop", "x", "recovery_code"],
  ["API key", "Shop", "x", "api_key"],
  ["password", "Shop", "x", "login"],
])("type %j of %j with %j is %s", (given, siteName, secret, type) => expect(chooseEntryType(given, siteName, secret)).toBe(type));

it("uses the company's own sign-in and key before those of all companies", async () => {
  const mail = { siteName: "Google", url: "https://google.com/", password: "x" };
  const pay = { siteName: "Pay", url: "https://pay.test/", entryType: "api_key" as const };
  await agent.saveVaultEntry({ ...mail, username: "shop@tea.test", companyName: "Tea Shop" });
  await agent.saveVaultEntry({ ...pay, password: "shops", companyName: "Tea Shop" });
  // Whoever has saved these later, and for the very server, has still meant them for all.
  await agent.saveVaultEntry({ ...mail, url: "https://mail.google.com/", username: "ann@x.test" });
  await agent.saveVaultEntry({ ...pay, password: "anns" });
  const page = "https://mail.google.com/";
  // The shared entry is newer and names this very server, yet the company's own sign-in for
  // google.com goes before it.
  expect(agent.findMatchingVaultAccountMetadataForUrl(page)?.username).toBe("shop@tea.test");
  expect(agent.getEffectiveTargetPartitionForUrl(page).expectedAccount).toBe("shop@tea.test");
  expect(await chooseCredential(agent, { named: "", url: page, account: "" })).toMatchObject({ entry: { username: "shop@tea.test" } });
  // An account named outright outweighs the company's own, so the order only matters where the
  // words leave it open.
  expect(await chooseCredential(agent, { named: "my ann@x.test login", url: page, account: "" })).toMatchObject({ entry: { username: "ann@x.test" } });
  expect(await agent.findVaultApiKey("Pay")).toBe("shops");
});

it("asks which account is meant where a name or an address fits several", async () => {
  const url = "https://photos.test/";
  for (const [siteName, username] of [["Photos shop", "teatime"], ["Photos private", "ann"]]) await agent.saveVaultEntry({ siteName, url, username, companyName: "Tea Shop", password: "x" });
  // The address belongs to both entries and "Photos" begins both names, so neither picks one out;
  // only the full name "Photos shop" does.
  for (const named of ["photos.test", "Photos"]) {
    expect(await chooseCredential(agent, { named, url, account: "" })).toEqual({ problem: expect.stringContaining("Several sign-ins are saved for photos.test") });
  }
  expect(await chooseCredential(agent, { named: "Photos shop", url, account: "" })).toMatchObject({ entry: { username: "teatime" } });
});

it("fills a key into its field, whatever the company is called", async () => {
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Panorama Hotel", projectName: "rooms", projectPath: "/work/rooms" });
  const url = "http://localhost:3000/settings";
  agent.currentUrl = url;
  // Whatever script is run, the page answers the same: a field that is no password field, under a
  // heading with the company's name.
  agent.execScriptInPage = async () => ({ ok: true, value: { isPassword: false, activeSubTabs: [], heading: "Panorama Hotel settings" } });
  const { signal } = new AbortController();
  const fill = async (siteName: string, label: string) => {
    await agent.saveVaultEntry({ siteName, companyName: "Panorama Hotel", notes: "Company/Project: Panorama Hotel (rooms)", entryType: "api_key", password: "x" });
    // The cast hides that this is only part of a step. Should fillSecret come to read another
    // field of it, that would be undefined here without a type error.
    const step = { agent, action: { tool: "type", vaultHandle: siteName }, signal, isApproved: true, judgedUrl: url } as unknown as ToolStep;
    const filled = await fillSecret(step, siteName, { label, frame: [], x: 1, y: 1 } as unknown as HitTarget, false);
    return filled === true || filled.problem;
  };
  for (const [name, label] of [["Gemini", "Gemini key"], ["Stripe", "Secret key"]] as const) {
    // This is as good as success here: there is no host in the test, so the message shows that the
    // key and the field were found to fit.
    expect(await fill(name, label)).toBe("Secrets can be typed only through the studio's host.");
  }
  // The page's heading and the entry's notes share the hotel's name, and that must not count as a
  // match between a Stripe key and a field for Resend's.
  expect(await fill("Stripe", "Resend key")).toContain("does NOT match target field");
  agent.currentUrl = "";
});

it("types a password by its handle only at its own server, into a form that may get it", async () => {
  await agent.saveVaultEntry({ siteName: "Far", url: "https://far.test/", username: "ann", password: "x" });
  const form = { cameFrom: "", sendsTo: [], alsoSends: [], presets: [], says: "Close my account" };
  // The stub tells the scripts apart by their text. If `readFormPlace` gets another name, the
  // form's reading is answered with the field's, and this line has to change with it.
  agent.execScriptInPage = async (script) => ({ ok: true, value: script.includes("readFormPlace") ? form : { isPassword: true, activeSubTabs: [], heading: "" } });
  const fill = async (url: string, doubt: string | null) => {
    agent.currentUrl = url;
    // `mayFillIn` stands for the judgement of the form: null raises no objection, and a text is
    // the reason against it, which has to reach the caller.
    const step = { agent, action: { tool: "type", vaultHandle: "Far" }, signal: new AbortController().signal, judgedUrl: url, mayFillIn: async () => doubt } as unknown as ToolStep;
    const filled = await fillSecret(step, "Far", { label: "Password", frame: [], x: 1, y: 1 } as unknown as HitTarget, false);
    return filled === true || filled.problem;
  };
  expect(await fill("https://far.test/in", null)).toBe("Secrets can be typed only through the studio's host.");
  expect(await fill("https://far.test/in", "its form closes the account")).toContain("its form closes the account");
  // A subdomain is another server, though it shares the registrable domain. The judged address and
  // the current one are equal here, so the refusal comes from the entry's own address.
  expect(await fill("https://notes.far.test/in", null)).toContain("another page or field is in front");
  agent.currentUrl = "";
});

it("names the sign-in of a page that speaks most of the company", async () => {
  // Fills in what the cases share; `change` is spread last, so each case states only what sets it
  // apart.
  const login = (siteName: string, change: Partial<VaultEntry>): VaultEntry => ({
    id: siteName, siteName, url: "https://outlook.com/", username: `${siteName}@tea.test`, hasPassword: true, notes: "", updatedAt: 0, ...change,
  });
  // Set on the agent directly and not saved in the vault, so the next load or save would replace
  // these entries.
  agent.vaultEntries = [
    login("oak", { notes: "For Oak" }), login("tea", { notes: "For Tea Shop" }), login("old", { notes: "Tea Shop tea-app", authStatus: "needs_update" }),
    login("key", { notes: "Tea Shop tea-app", entryType: "api_key" }), login("far", { notes: "Tea Shop tea-app", url: "https://tea.test/" }),
  ];
  const page = "https://login.microsoftonline.com/common";
  // Three others name company and project more fully than "tea", but one needs an update, one is a
  // key and one is for another site. An entry for outlook.com also serves Microsoft's sign-in
  // page.
  expect(agent.findMatchingVaultAccountMetadataForUrl(page)).toEqual({ siteName: "tea", username: "tea@tea.test", companyName: "" });
  // Noted for the bare domain, the refusal also covers the login page below it, and no other entry
  // is offered in its place.
  noteRefusedSignIn(agent, "microsoftonline.com");
  expect(agent.findMatchingVaultAccountMetadataForUrl(page)).toBeNull();
  // The refused one was another company's.
  await projectHub.upsertProjectFromIdentityLock({ companyName: "Oak", projectName: "oak-desk", projectPath: "/work/oak" });
  expect(agent.findMatchingVaultAccountMetadataForUrl(page)).toMatchObject({ siteName: "oak" });
});

it("signs in under the new user name in a page that was opened for the old one", async () => {
  const login = { siteName: "Loom", url: "https://loom.test/", companyName: "Tea Shop" };
  await agent.saveVaultEntry({ ...login, username: "ana@loom.test", password: "a" });
  const tab = agent.addTab({ ...agent.getEffectiveTargetPartitionForUrl(login.url), url: login.url });
  agent.syncPassiveTabAccountSignals(tab.id, []);
  const chosen = async () => {
    const choice = await chooseCredential(agent, { named: "Loom", url: login.url, account: "" });
    return "entry" in choice ? choice.entry.username : choice.problem;
  };
  expect(await chosen()).toBe("ana@loom.test");
  const id = agent.vaultEntries.find(({ siteName }) => siteName === "Loom")?.id ?? "";
  // The id alone says which entry is meant, so the name, address and password need not be given
  // again. Taking over the new list also frees the tab from the old user name; otherwise it would
  // still ask for an account that is gone.
  await agent.saveVaultEntry({ id, username: "ana@oak.test" });
  expect(await chosen()).toBe("ana@oak.test");
  await agent.deleteVaultEntry(id);
  await agent.saveVaultEntry({ ...login, username: "bob@oak.test", password: "b" });
  // The tab has been open all along, so neither the renamed nor the deleted account may keep the
  // new sign-in from being chosen.
  expect(await chosen()).toBe("bob@oak.test");
});
