/*
 * Runs the whole vault against a real database in memory and a real temporary folder, which holds
 * the key file and the projects. Both are made anew before each test. Calling open again within a
 * test stands for a restart: nothing carries over but the rows, the files and whatever key store
 * is passed in. Key stores and pages are replaced by small fakes, so that a test decides when they
 * fail or answer.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import type { CredentialRequest, VaultEntry } from "#common/operations/vault-operations.ts";
import { openDatabase } from "../data/database.ts";
import type { PageHands } from "../page-driver/page-hands.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { KnownSecrets, withoutSecretsInAnswers, withoutSecretsInEvents } from "./known-secrets.ts";
import type { SystemKeyStore } from "./system-key-store.ts";
import { openVault } from "./vault-family.ts";

const noKeyStore: SystemKeyStore = {
  // Both calls reject, which makes the vault fall back on a key file in its folder.
  read: () => Promise.reject(new Error("none")),
  write: () => Promise.reject(new Error("none")),
};
const acme = { activeCompanyName: "Acme Tools", activeCompanyEntityId: "acme_tools" };
const login = { siteName: "GitHub", url: "https://github.com/login", username: "ann", password: "s3cret-ä", companyName: "Acme Tools" };

let path: string;
/**
 * This first database gives the variable its type. No test uses it, since beforeEach puts a new
 * one in its place.
 */
let { database } = openDatabase(":memory:");

beforeEach(() => {
  path = mkdtempSync(join(tmpdir(), "daravor-vault-"));
  ({ database } = openDatabase(":memory:"));
  // Vitest calls a function returned from beforeEach as the cleanup after the test.
  return () => rmSync(path, { recursive: true, force: true });
});

/** The vault as a host that has just started sees it. */
const open = (keyStore = noKeyStore) => openVault({ path, database }, { keyStore }).family();

test("a secret is stored sealed, leaves no trace in lists and comes back to its own company after a restart", async () => {
  const [saved] = await open().vaultSave(login);
  const { password, ...metadata } = login;
  expect(saved).toEqual({ ...metadata, id: expect.any(String), notes: "", hasPassword: true, updatedAt: expect.any(Number) });
  const stored = JSON.stringify(database.all("SELECT * FROM vault_entries"));
  // Only the ASCII part of the password is looked for, so the check doesn't depend on how the last
  // letter is encoded.
  expect(stored).not.toContain("s3cret");
  // The second open has to find the key by itself, in the folder that the first one wrote to.
  expect(await open().vaultGetCredentials({ query: saved?.id ?? "", ...acme })).toEqual({ ...saved, password });
});

test("a request finds only what its query names in its company", async () => {
  const vault = open();
  await vault.vaultSave(login);
  await vault.vaultSave({ ...login, siteName: "GitHub token", username: "", entryType: "api_key", password: "ghp_1" });
  await vault.vaultSave({ ...login, username: "bob", companyName: "Other", password: "other" });
  await vault.vaultSave({ siteName: "Weather", url: "https://weather.test", password: "shared" });
  // "meta" is a whole word of the first name but only the beginning of the second. The first has
  // to win, although the other was saved later.
  for (const [siteName, password] of [["Meta Business", "ads"], ["Metabase", "charts"]]) await vault.vaultSave({ siteName, url: `https://${password}.test`, password });
  const password = async (request: CredentialRequest) => (await vault.vaultGetCredentials(request))?.password;
  // Each case is laid over the Acme request, so it names only what differs. "git" fits both the
  // login and the token: the login comes first unless preferNonLogin is set. The address of the
  // gist page finds the login by its site, and a blank query finds nothing instead of everything.
  const cases: [Partial<CredentialRequest> & { query: string }, string | undefined][] = [
    [{ query: "github" }, login.password],
    [{ query: "https://gist.github.com/new" }, login.password],
    [{ query: "git" }, login.password],
    [{ query: "git", preferNonLogin: true }, "ghp_1"],
    [{ query: "github", excludeEntryTypes: ["login"] }, "ghp_1"],
    [{ query: "weather" }, "shared"],
    [{ query: "meta" }, "ads"],
    [{ query: "" }, undefined],
    [{ query: "  " }, undefined],
    [{ query: "gitlab" }, undefined],
    [{ query: "github", activeCompanyName: "Other", activeCompanyEntityId: "other" }, "other"],
    // The locked company's id counts, whatever name comes with it.
    [{ query: "github", activeCompanyName: "Other" }, login.password],
    [{ query: "github", activeCompanyName: "Third", activeCompanyEntityId: "third" }, undefined],
  ];
  for (const [request, secret] of cases) {
    // The request is given as the message, so that a failure tells which case it was.
    expect(await password({ ...acme, ...request }), JSON.stringify(request)).toBe(secret);
  }
});

test("a secret stays back when only its presence is asked for, or when the live page is another site", async () => {
  const vault = open();
  // Each name directly under github.io is a site of its own, as the public suffix list has it.
  // Comparing just the last two labels would take shop-a and shop-b for the same site.
  await vault.vaultSave({ ...login, url: "https://shop-a.github.io/admin" });
  const ask = (more: Partial<CredentialRequest>) => vault.vaultGetCredentials({ query: "github", ...acme, ...more });
  expect(await ask({ blindOnly: true })).toMatchObject({ hasPassword: true });
  expect(await ask({ blindOnly: true })).not.toHaveProperty("password");
  expect(await ask({ liveWebviewUrl: "https://shop-a.github.io/" })).toHaveProperty("password", login.password);
  // The second address only begins with the familiar name and belongs to evil.test. The last two
  // have no site at all: an address that is given but empty blocks, whereas leaving the field out,
  // as in the first two requests, doesn't.
  for (const liveWebviewUrl of ["https://shop-b.github.io/", "https://github.io.evil.test/", "about:blank", ""]) {
    const answer = await ask({ liveWebviewUrl });
    expect(answer, liveWebviewUrl).toHaveProperty("originBlocked", true);
    expect(answer, liveWebviewUrl).not.toHaveProperty("password");
  }
});

test("a secret that was saved for an encrypted page stays out of open ones", async () => {
  const vault = open();
  const [saved] = await vault.vaultSave(login);
  // The entry is met once by its id and once by its account alone. Neither way may turn its
  // address into an open one.
  for (const id of [saved?.id, undefined]) {
    const [entry] = await vault.vaultSave({ ...login, id, url: "http://github.com/login", password: "" });
    // With the http address stored, the unencrypted page would count as the entry's own and get
    // the password.
    expect(entry?.url).toBe(login.url);
  }
  const ask = (liveWebviewUrl: string) => vault.vaultGetCredentials({ query: "github", ...acme, liveWebviewUrl });
  expect(await ask("http://github.com/login")).not.toHaveProperty("password");
  expect(await ask("https://github.com/login")).toHaveProperty("password");
});

test("a save updates the account that it means and no other", async () => {
  const vault = open();
  const [first] = await vault.vaultSave(login);
  // The number of entries tells what a save did: the same number means an update, one more means a
  // new entry.
  const save = async (change: Partial<VaultEntry>) => {
    const entries = await vault.vaultSave(change);
    return entries.length;
  };
  // The id is unknown, and the name differs in case and spaces, yet it is the same account. The
  // empty password keeps the stored one.
  expect(await save({ ...login, id: "vault_new_id", siteName: " github ", password: "", notes: "main" })).toBe(1);
  // The id that came with the update now leads to the entry too, which still keeps its first id.
  expect(await vault.vaultGetCredentials({ query: "vault_new_id", ...acme }))
    .toMatchObject({ id: first?.id, notes: "main", password: login.password });
  // This save and the next two each change one thing, the company, the username or the type, and
  // each makes an entry of its own.
  expect(await save({ ...login, companyName: "Other" })).toBe(2);
  expect(await save({ ...login, username: "bob" })).toBe(3);
  expect(await save({ ...login, entryType: "api_key" })).toBe(4);
  // Found by its second id, the entry loses its username, but the empty site name doesn't replace
  // the old one. The last check of this test sees both.
  expect(await save({ id: "vault_new_id", username: "", siteName: "" })).toBe(4);
  expect(await save({ ...login, url: "https://github.test", password: "other site" })).toBe(5);
  // Nor does a name alone send a secret that belongs nowhere to a site.
  expect(await save({ siteName: "Maps key", password: "nowhere" })).toBe(6);
  // A name that matches isn't enough to add an address: this becomes a seventh entry, without the
  // password of the sixth.
  expect(await save({ siteName: "Maps key", url: "https://thief.test/" })).toBe(7);
  expect(await vault.vaultGetCredentials({ query: "https://thief.test/", ...acme })).toMatchObject({ hasPassword: false });
  // Several entries of the company answer to "github". The live page decides for the one saved
  // with its address.
  expect(await vault.vaultGetCredentials({ query: "github", ...acme, liveWebviewUrl: "https://github.test/login" }))
    .toHaveProperty("password", "other site");
  expect(await vault.vaultGetCredentials({ query: "vault_new_id", ...acme }))
    .toMatchObject({ siteName: " github ", username: "", password: login.password });
});

test("a key goes into the project of its own company", async () => {
  const vault = open();
  const folder = join(path, "projects", "shop");
  mkdirSync(folder, { recursive: true });
  const inject = (vaultQuery: string, projectPath = folder) => vault.vaultInjectSecretToEnv({ projectPath, vaultQuery, envKey: "KEY" });
  new ProjectRegistry(database, path).add({ id: "shop", name: "Shop", path: folder, companyName: "Acme Tools" });
  await vault.vaultSave({ ...login, siteName: "Stripe", url: "", entryType: "api_key", password: "sk_1" });
  await vault.vaultSave({ ...login, siteName: "Mail", url: "", entryType: "api_key", companyName: "Other" });
  await vault.vaultSave(login);
  // Each fails for a reason of its own: the first key belongs to another company, the second entry
  // is a login and no key, and the last query names nothing.
  for (const query of ["Mail", "GitHub", ""]) expect(await inject(query), query).toMatchObject({ ok: false });
  // The folder above the projects exists, but is no project itself.
  expect(await inject("Stripe", path)).toMatchObject({ ok: false, error: expect.stringContaining("not the folder of a project") });
  expect(await inject("Stripe")).toEqual({ ok: true, envFile: ".env" });
  expect(readFileSync(join(folder, ".env"), "utf8")).toBe("KEY='sk_1'\n");
  // Password and name are the same here, so the env file shows later which key was taken.
  for (const siteName of ["Maps live", "Maps test"]) await vault.vaultSave({ ...login, siteName, url: "", entryType: "api_key", password: siteName, projectName: "Shop" });
  for (const username of ["live", "test"]) await vault.vaultSave({ ...login, siteName: "Tax", username, url: "", entryType: "api_key" });
  // Two keys fit, so neither is written and the answer lists their names. The pattern accepts them
  // in either order.
  expect(await inject("Maps")).toMatchObject({ ok: false, error: expect.stringMatching(/Name one: Maps (?:live|test) \(ann\), Maps/) });
  expect(await inject("Tax")).toMatchObject({ ok: false, error: expect.stringMatching(/Name one: Tax \((?:live|test)\), Tax/) });
  // The names are taken just as the refusal offers them, with the username in brackets where the
  // site name alone doesn't tell the keys apart.
  for (const name of ["Maps test", "Tax (test)"]) expect(await inject(name)).toMatchObject({ ok: true });

  // Nor does another project's key take its place.
  await vault.vaultSave({ ...login, siteName: "Maps live", url: "", entryType: "api_key", password: "other", projectName: "Till" });
  expect(await inject("Maps live")).toMatchObject({ ok: true });
  // Several keys have been written under the same variable by now. One line is left, so each
  // replaced the one before.
  expect(readFileSync(join(folder, ".env"), "utf8")).toBe("KEY='Maps live'\n");

  const saved = await vault.vaultList();
  const id = saved.find(({ siteName }) => siteName === "GitHub")?.id ?? "";
  // Eight entries were saved: Stripe, Mail, GitHub, two for Maps, two for Tax and the one for
  // Till. Deleting GitHub leaves seven.
  expect(await vault.vaultDelete({ id })).toHaveLength(7);

  // Begun in a chat without a project, it uses what is saved for that.
  const begun = join(path, "projects", "till");
  mkdirSync(begun, { recursive: true });
  new ProjectRegistry(database, path).add({ id: "till", name: "Till", path: begun, worksFor: { companyEntityId: "vyra_bot_studio", companyName: "Vyra Bot Studio" } });
  await vault.vaultSave({ ...login, siteName: "Till key", url: "", entryType: "api_key", companyName: "Vyra Bot Studio", password: "sk_2" });
  expect(await inject("Till key", begun)).toMatchObject({ ok: true });
  expect(await vault.vaultGetCredentials({ query: "GitHub", ...acme })).toBeNull();
});

test("a secret that was changed or moved to another entry is not given out", async () => {
  const vault = open();
  const [first] = await vault.vaultSave(login);
  await vault.vaultSave({ ...login, siteName: "GitLab", password: "other" });
  const ask = () => vault.vaultGetCredentials({ query: first?.id ?? "", ...acme });
  // The inner query finds the GitLab row, the only one with another id. Its sealed secret lands in
  // the GitHub row too, where it must not open although the key is right: a sealed secret is bound
  // to its entry.
  database.run("UPDATE vault_entries SET sealed_secret = (SELECT sealed_secret FROM vault_entries WHERE id <> ?)", [first?.id ?? ""]);
  await expect(ask()).rejects.toThrow('The saved secret of "GitHub" can\'t be read');
  database.run("UPDATE vault_entries SET sealed_secret = 'AAAA'");
  await expect(ask()).rejects.toThrow("can't be read");
  // Saving a password anew doesn't need the old one, so an entry that can't be read is mended this
  // way and keeps its id.
  await vault.vaultSave(login);
  expect(await ask()).toHaveProperty("password", login.password);
});

test("without a key store the key lies in a file of the owner alone, and is never replaced unasked", async () => {
  const keyFile = join(path, "vault.key");
  const vault = open();
  // Both saves start before there is a key. They have to agree on one, or the secret sealed with
  // the other would be lost; the two requests below show that both open.
  await Promise.all([vault.vaultSave(login), vault.vaultSave({ ...login, siteName: "GitLab" })]);
  // The mask drops the bits for the file's type and leaves the permissions: reading and writing
  // for the owner, nothing for others.
  expect(statSync(keyFile).mode & 0o777).toBe(0o600);
  const key = readFileSync(keyFile);
  // This host has a key store that works but is empty. The key in the file still counts, and no
  // new one is made in the store.
  const ask = (query: string) => open(workingKeyStore()).vaultGetCredentials({ query, ...acme });
  expect(await ask("github")).toHaveProperty("password", login.password);
  expect(await ask("gitlab")).toHaveProperty("password", login.password);

  // One of the file and its copy is enough.
  const copy = `${keyFile}.last-good`;
  // Changes the first character after "file ": an A becomes a B, anything else an A. The result
  // has the right form but is another key, so only trying it on what is sealed can tell it from
  // the real one.
  const other = key.toString().replace(/^file ./, (start) => (start === "file A" ? "file B" : "file A"));
  for (const file of [keyFile, copy]) {
    // Null stands for a file that is gone. The others are an empty file, a malformed one and one
    // with the wrong key.
    for (const text of [null, "", "file abc", other]) {
      if (text === null) rmSync(file);
      else writeFileSync(file, text);
      expect(await ask("github")).toHaveProperty("password", login.password);
      // The request has also repaired the file from its partner, so each round begins with two
      // good ones.
      expect(readFileSync(file)).toEqual(key);
    }
  }

  rmSync(copy);
  rmSync(keyFile);
  await expect(ask("github")).rejects.toThrow("key file is missing");
  // A new key would make the save possible but leave the sealed secrets unreadable for good, so
  // saving is refused as well.
  await expect(open(workingKeyStore()).vaultSave(login)).rejects.toThrow("key file is missing");
  // Listing needs no key, so the owner still sees the entries.
  expect(await open().vaultList()).toHaveLength(2);
  expect(await open().vaultCheckKey()).toMatchObject({ ok: false, error: expect.stringContaining("key file is missing") });
  writeFileSync(keyFile, "file abc");
  await expect(ask("github")).rejects.toThrow("key file is damaged");
  writeFileSync(keyFile, key);
  // The refused calls have changed nothing: with the old key back, the old password opens.
  expect(await ask("github")).toHaveProperty("password", login.password);

  for (const file of [keyFile, copy]) writeFileSync(file, "", { mode: 0o644 });
  // Two empty files are treated unlike missing or damaged ones: the save goes through, and its
  // password can be read back.
  await open().vaultSave({ ...login, password: "new" });
  expect(await ask("github")).toHaveProperty("password", "new");
  expect(statSync(keyFile).mode & 0o777).toBe(0o600);
});

test("a key in the system's key store is waited for, not replaced", async () => {
  const keyStore = workingKeyStore();
  const vault = open(keyStore);
  await vault.vaultSave(login);
  // The file says only where the key is and under which name. A key kept in the file itself begins
  // with "file" instead.
  expect(readFileSync(join(path, "vault.key"), "utf8")).toMatch(/^system vault-/);
  let isLocked = true;
  // The flag is looked at on each read, so one and the same vault meets first a locked store and
  // then an open one. A failure that it remembered would make the second request fail too.
  const later = open({ ...keyStore, read: (name) => (isLocked ? noKeyStore.read(name) : keyStore.read(name)) });
  await expect(later.vaultGetCredentials({ query: "github", ...acme })).rejects.toThrow("Unlock it and try again");
  isLocked = false;
  expect(await later.vaultGetCredentials({ query: "github", ...acme })).toHaveProperty("password", login.password);
});

test("what was stopped while the key store was locked is not typed when it opens", async () => {
  const keyStore = workingKeyStore();
  const [entry] = await open(keyStore).vaultSave(login);
  let unlock = () => {};
  // The function given to a promise runs at once, so unlock is already the real one when it is
  // called below.
  const unlocked = new Promise<void>((resolve) => (unlock = resolve));
  const stop = new AbortController();
  // Only the two members that this path needs: the signal that stops the typing, and the call that
  // would type.
  const hands = { inputSignal: () => stop.signal, perform: vi.fn() } as unknown as PageHands;
  const vault = openVault({ path, database }, {
    keyStore: { ...keyStore, read: async (name) => unlocked.then(() => keyStore.read(name)) },
    pages: { find: () => hands, findInRealChrome: () => undefined },
  }).family();
  const field = { webContentsId: 1, fieldKind: "password", x: 1, y: 1, submitViaEnter: true } as const;
  // Not awaited, because it can't end before the key store opens. The stop has to come first and
  // the key second, as the test is about a password that arrives after the stop.
  const filling = vault.vaultBlindFillField?.({ ...field, vaultRecordId: entry?.id ?? "", query: "" });
  stop.abort();
  unlock();
  expect(await filling).toMatchObject({ ok: false, error: "The typing was stopped." });
  expect(hands.perform).not.toHaveBeenCalled();
});

test("what the vault holds is not read out of pages, also after a restart", async () => {
  await open().vaultSave({ ...login, password: "tea & biscuits 4" });
  await open().vaultSave({ siteName: "Codes", password: "aaaa-1111\nbbbb-2222", entryType: "recovery_code" });
  await open().vaultSave({ siteName: "Shop", password: "sunshine" });
  const knownSecrets = new KnownSecrets();
  // The address has the password as a form would write it, with + for a space and %26 for &. The
  // codes were saved as one text, but each line must be recognised by itself. "tea" alone is
  // merely a part of a secret, and "sunshine" is an ordinary word: both stay.
  const answer = { ok: true, result: ["Your password: tea & biscuits 4", { url: "/?p=tea+%26+biscuits+4&q=tea" }, "Use bbbb-2222 in the sunshine"] } as const;
  const family = withoutSecretsInAnswers(() => ({ execInWebviewIsolated777: async () => answer }), knownSecrets);
  const sent: unknown[] = [];
  const window = { id: "main", sendPicture: () => true, onClosed: () => () => {}, sendEvent: (_: string, detail: unknown) => void sent.push(detail) };
  const read = () => family(window).execInWebviewIsolated777?.({ script: "" });
  // Nothing is hidden yet, as no vault has told this collection what it holds.
  expect(await read()).toEqual(answer);
  // Opening the vault is enough to make its secrets known. No request for credentials comes first,
  // and the answer read next must already be masked.
  openVault({ path, database }, { keyStore: noKeyStore, knownSecrets });
  expect(await read()).toEqual({ ok: true, result: ["Your password: •••", { url: "/?p=•••&q=tea" }, "Use ••• in the sunshine"] });

  withoutSecretsInEvents(({ sendEvent }) => {
    // The address of a page is masked, whereas text that was copied passes unchanged.
    sendEvent("onDockedViewEvent", { webContentsId: 1, type: "did-navigate", url: "http://shop.test/?code=aaaa-1111" });
    sendEvent("onDockedViewEvent", { webContentsId: 1, type: "copied", text: "aaaa-1111" });
    return {};
  }, knownSecrets)(window);
  expect(sent).toMatchObject([{ url: "http://shop.test/?code=•••" }, { text: "aaaa-1111" }]);
});

test("what a page makes of a typed secret isn't told either", () => {
  const secrets = new KnownSecrets();
  secrets.noteTyped("tin drum 74");
  // The codes of the characters, so "tin" becomes "116 105 110".
  const codes = [..."tin drum 74"].map((letter) => letter.charCodeAt(0));
  // In turn: backwards with dots between, as character codes, with hyphens between, and in base64.
  // There "pw=" fills exactly one group of three bytes, so what follows is encoded as if it stood
  // alone. The last two merely resemble a secret or speak of one, and have to stay.
  const told = ["Code: 4.7. .m.u.r.d. .n.i.t!", `Code: ${codes.join(" ")}`, "t-i-n d-r-u-m 7-4", Buffer.from("pw=tin drum 74").toString("base64"), "Tin drum 7/4 for sale", "Strong password"];
  expect(secrets.hide(told)).toEqual(["Code: •••!", "Code: •••", "•••", expect.stringContaining("•••"), "Tin drum 7/4 for sale", "Strong password"]);
});

test("the settings' secrets are sealed, kept one by one and out of reach of credential requests", async () => {
  const vault = open();
  expect(await vault.vaultLoadSettingsSecrets()).toEqual({});
  await vault.vaultSaveSettingsSecrets({ openai: "sk-1", groq: "gsk-1" });
  // A new value replaces the old one and an empty one removes it, even where nothing was stored,
  // as with gemini.
  await vault.vaultSaveSettingsSecrets({ openai: "sk-2", groq: "", gemini: "" });
  expect(await open().vaultLoadSettingsSecrets()).toEqual({ openai: "sk-2" });
  expect(JSON.stringify(database.all("SELECT * FROM settings_secrets"))).not.toContain("sk-");
  expect(await vault.vaultGetCredentials({ query: "openai" })).toBeNull();
});

function workingKeyStore(): SystemKeyStore {
  const secrets = new Map<string, string>();
  return {
    // Null says that the store has no such secret, while a rejection says that it couldn't be
    // asked. Each call of workingKeyStore begins empty, so a test that restarts the host must pass
    // on the same object.
    read: async (name) => secrets.get(name) ?? null,
    write: async (name, secret) => void secrets.set(name, secret),
  };
}
