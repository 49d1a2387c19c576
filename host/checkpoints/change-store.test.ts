/*
 * Runs the change store and the copies beside git on temporary folders with the real git program,
 * and replaces nothing by mocks. A change is begun, the disk is altered, and the change is ended;
 * turning it back once undoes it, and turning it back again brings it anew. Expectations mostly
 * compare short descriptions of files taken before and after. The project folder and the store are
 * shared variables that a hook renews before each test, so the tests here must run one after
 * another.
 */
import { execFileSync } from "node:child_process";
import { chmodSync, existsSync, lstatSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, readlinkSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, describe, expect, test } from "vitest";
import { FilesBesideGit } from "./beside-git/files-beside-git.ts";
import { ChangeStore, letGoOfChange } from "./change-store.ts";
import { CheckpointStore } from "./checkpoint-store.ts";

const page = "<h1>Tea</h1>\n<p>Open</p>\n<p>Till six</p>\n<p>Mill Lane</p>\n<p>555</p>\n";
const green = page.replace("<h1>", '<h1 class="green">');

let folder: string;
let changes: ChangeStore;

// Vitest runs the returned function after the test. There is no `git init` here, yet some tests
// call `git` without one, so they also rely on the store to set up a repository.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "changes-"));
  changes = new ChangeStore(folder);
  write("a.html", page);
  return () => rmSync(folder, { recursive: true, force: true });
});

/**
 * The identity is passed along so that commits work on a machine that has none set. No shell is
 * involved, so arguments need no quoting, and a failing git throws and ends the test.
 */
const git = (...args: string[]) => execFileSync("git", ["-c", "user.name=a", "-c", "user.email=a@b.test", ...args], { cwd: folder, encoding: "utf8" });
const at = (name: string) => join(folder, name);

/**
 * An existing file keeps its mode when written again, and a link is followed to its target; later
 * expectations rely on both. A new file gets 0o666 less the umask, so the "644" expected below
 * needs a umask of 022.
 */
function write(name: string, text: string | Buffer): void {
  mkdirSync(dirname(at(name)), { recursive: true });
  writeFileSync(at(name), text);
}

/** Text, place and rights, as far as they tell files apart. */
function standing(...names: string[]): string[] {
  return names.map((name) => {
    // It may lie below a file.
    const file = existsSync(dirname(at(name))) && lstatSync(dirname(at(name))).isDirectory() ? lstatSync(at(name), { throwIfNoEntry: false }) : undefined;
    // `lstatSync` doesn't follow links, so a link is no file here and has to be asked for
    // separately. A link whose target is gone still counts as standing.
    if (!file?.isFile() && !file?.isSymbolicLink()) return file ? "folder" : "none";
    // The mask drops the kind of file from the mode: 0o100644 becomes "644". Latin1 gives one
    // character for each byte, so content that isn't text compares exactly too. Time and inode are
    // left out, since a file put back may differ in them.
    return file.isSymbolicLink() ? `-> ${readlinkSync(at(name))}` : `${(file.mode & 0o777).toString(8)} ${readFileSync(at(name), "latin1")}`;
  });
}

/** The last change, or the one for a request. */
const turnBack = async (request?: string) => changes.turnBack(request ?? (await changes.list())[0]?.request ?? "");

/**
 * `begin` has to come before the work, for it notes how things stood, and what it returns is the
 * only handle for `end`. Without `only`, no files are named in advance. If the work throws, the
 * change stays open.
 */
async function change(request: string, work: () => void | Promise<void>, { chat = "chat", only }: { chat?: string; only?: string[] } = {}): Promise<string[]> {
  const begun = await changes.begin({ request, chat, title: `Please: ${request}`, only });
  await work();
  return changes.end(begun);
}

describe("what git doesn't keep", () => {
  let dataFolder: string;
  // A new store on the same two folders stands for a restart: only what lies on the disk carries
  // over. The key has to be the same each time, or the earlier copies couldn't be opened.
  const reopen = () => (changes = new ChangeStore(folder, new FilesBesideGit(folder, { dataFolder, getKey: async () => Buffer.alloc(32, 7) })));
  // `.env` has to stay first, because a later check replaces the first entry alone and compares
  // the rest from index 1.
  const files = [".env", "contract.pdf", "film.mov", "linked", "pictures/1.png", "pictures/may/2.png", "shop.db", "shop.db-wal"];

  beforeEach(() => {
    dataFolder = mkdtempSync(join(tmpdir(), "changes-data-"));
    reopen();
    git("init", "-q");
    // `.env` isn't listed here, though the log is later searched for it: it has to stay out of git
    // without the owner's rule.
    write(".gitignore", "*.pdf\n*.mov\n*.log\nlinked\npictures\nout\nnode_modules\nshop.db*\n");
    // `linked` is made as a link further down, and `symlinkSync` would fail if a file already had
    // that name.
    for (const name of files) if (name !== "linked") write(name, `old ${name}`);
    write("film.mov", Buffer.alloc(3_000_000, "film"));
    chmodSync(at(".env"), 0o600);
    chmodSync(at("contract.pdf"), 0o444);
    symlinkSync("contract.pdf", at("linked"));
    return () => rmSync(dataFolder, { recursive: true, force: true });
  });

  test("comes back exactly after a restart, goes again, and lies neither in git nor open in a second place", async () => {
    // Neither of these two may show up as changed. The log goes from 3 to 7 bytes, which
    // `hasOnlyGrown` lets pass, and `node_modules` is a folder that programs can make anew.
    write("dev.log", "one");
    write("node_modules/x.js", "1");
    const before = standing(...files);
    const changed = await change("tidy", () => {
      for (const name of ["contract.pdf", "linked", "pictures", "shop.db-wal"]) rmSync(at(name), { recursive: true });
      write(".env", "new");
      write("shop.db", "no shop.db");
      // It has the same 3,000,000 bytes as before, so the size can't give the change away; only
      // the sign of the content differs.
      write("film.mov", Buffer.alloc(3_000_000, "none"));
      write("dev.log", "one\ntwo");
      write("node_modules/x.js", "2");
      write("a.html", green);
    });
    // The "-wal" is a part of the state of `shop.db` and has no entry of its own. It is still
    // compared in `before`, so it must come back together with its database.
    const own = files.filter((name) => name !== "shop.db-wal");
    expect(changed.toSorted()).toEqual([...own, "a.html"].toSorted());
    const after = standing(...files);
    reopen();
    expect((await changes.list())[0]?.files).toEqual([...own, "a.html"].toSorted());
    expect(await changes.show("tidy")).toContainEqual({ filePath: "contract.pdf", change: "removed", patch: "" });
    expect(await turnBack()).toMatchObject({ left: [], files: expect.arrayContaining(own) });
    expect(standing("a.html", ...files)).toEqual([`644 ${page}`, ...before]);
    // The change stays in the list after it is taken back, so the same call now turns it the other
    // way.
    expect(await turnBack()).toMatchObject({ left: [] });
    expect(standing(...files)).toEqual(after);
    // What others have written since stays, and all else goes back.
    write(".env", "the owner's own");
    // What the owner wrote matches neither side of the change, so `prepare` counts the file as
    // someone else's and leaves it, while the other files still turn.
    expect(await turnBack()).toMatchObject({ left: [".env"] });
    expect(standing(...files)).toEqual(["600 the owner's own", ...before.slice(1)]);
    // With `--all`, the log covers every ref and not just the branch, so anything the store has
    // committed elsewhere would show as well.
    expect(git("log", "--all", "--name-only", "--format=")).not.toMatch(/env|pdf/);
    const kept = readdirSync(dataFolder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile()).map(({ parentPath, name }) => join(parentPath, name));
    // No kept file may hold these texts readably or give rights to group or others: 0o600 & 0o77
    // is 0, while 0o644 & 0o77 is 0o44 and would be listed.
    expect(kept.filter((path) => /old \.env|old contract/.test(readFileSync(path, "latin1")) || (lstatSync(path).mode & 0o77) !== 0)).toEqual([]);
  });

  test("is among the files that a single edit names", async () => {
    // `keep` enters named paths where nothing stands before those it finds, which is why
    // `.env.new` comes ahead of `.env`.
    expect(await change("edit", () => ["new.css", ".env", ".env.new", "shop.db"].forEach((name) => write(name, "new")), { only: ["new.css", ".env", ".env.new", "shop.db"] })).toEqual(["new.css", ".env.new", ".env", "shop.db"]);
    expect(git("log", "--all", "--name-only", "--format=")).not.toMatch(/env|shop/);
    expect(await turnBack()).toMatchObject({ left: [] });
    expect(standing("new.css", ".env", ".env.new", "shop.db")).toEqual(["none", "600 old .env", "none", "644 old shop.db"]);
  });

  test("goes back with the work of a coding program", async () => {
    // This is a second object beside the one in `changes`. They share the data folder and the key,
    // so the copies made through one can be opened through the other.
    const beside = new FilesBesideGit(folder, { dataFolder, getKey: async () => Buffer.alloc(32, 7) });
    const { tag } = await new CheckpointStore(folder, beside).create("Before the coding agent", new Date());
    // Another change in between forgets no copy that may still be needed.
    await change("green", () => write("a.html", green));
    rmSync(at("contract.pdf"));
    // `a.html` has changed since the tag too, but through the change in between, so it must not be
    // counted here, and it stays green below.
    expect(await changes.keepSince(tag, { request: "dir_1", chat: "", title: "Tidied up" })).toEqual(["contract.pdf"]);
    await turnBack("dir_1");
    expect(standing("a.html", "contract.pdf")).toEqual([`644 ${green}`, "444 old contract.pdf"]);
  });

  test("has its old name alone after new ones have collided", async () => {
    // The second rename replaces the first file, so `tea.png` ends with the inode of `2.png`. By
    // that inode `#findRenamed` recognizes it and adds it as a path where nothing stood: two old
    // names and one new make three.
    expect(await change("rename", () => ["pictures/1.png", "pictures/may/2.png"].forEach((name) => renameSync(at(name), at("pictures/tea.png"))))).toHaveLength(3);
    await turnBack();
    expect(standing("pictures/1.png", "pictures/may/2.png", "pictures/tea.png")).toEqual(["644 old pictures/1.png", "644 old pictures/may/2.png", "none"]);
  });

  test("comes back where a command names it outside of the project, and what has no copy is told", async () => {
    const books = mkdtempSync(join(tmpdir(), "changes-books-"));
    for (const name of ["shop/.git/objects/ab", "shop/src", "shop/node_modules", "sent/old"]) mkdirSync(join(books, name), { recursive: true });
    for (const name of ["ledger.csv", "shop/.git/HEAD", "shop/.git/objects/ab/1", "shop/src/a.js", "shop/node_modules/b.js", "other.csv", "sent/offer.pdf", "sent/old/offer.pdf"]) writeFileSync(join(books, name), "old");
    // A repository inside an ignored folder isn't searched unless somebody names it. `findFiles`
    // reports `pictures/site` as left out, so it gets no copies.
    write("pictures/site/.git/HEAD", "a repository of its own");
    expect(await changes.findKept([".env", "a.html", "pictures/1.png", "pictures/site/.git/HEAD", "none"])).toEqual([".env", "a.html", "pictures/1.png"]);
    const begun = await changes.begin({ request: "away", chat: "", title: "", outside: [join(books, "shop/"), `${books}/ledger.csv`, `${books}/new.csv`, books, `${books}/sent/*`, `${books}/ledger.csv/*`] });
    rmSync(join(books, "shop"), { recursive: true });
    rmSync(at("pictures"), { recursive: true });
    for (const name of ["ledger.csv", "new.csv", "other.csv", "sent/offer.pdf", "sent/old/offer.pdf"]) writeFileSync(join(books, name), "new");
    const notes: string[] = [];
    const changed = await changes.end(begun, (note) => notes.push(note));
    expect(changed.map((path) => path.split("/").at(-1)).toSorted()).toEqual(["1", "1.png", "2.png", "HEAD", "a.js", "ledger.csv", "new.csv", "offer.pdf"]);
    // The deleted `pictures/site` had no copy, so it lands in `lost` and is told in a single note.
    expect(notes).toEqual([expect.stringMatching(/can't be taken back.*: pictures\/site$/)]);
    await turnBack();
    expect(["ledger.csv", "shop/.git/objects/ab/1", "shop/src/a.js", "sent/offer.pdf", "other.csv", "sent/old/offer.pdf"].map((name) => readFileSync(join(books, name), "utf8"))).toEqual(["old", "old", "old", "old", "new", "new"]);
    expect([existsSync(join(books, "new.csv")), existsSync(books), ...standing("pictures/may/2.png")]).toEqual([false, true, "644 old pictures/may/2.png"]);
    rmSync(books, { recursive: true });
  });
});

describe("taking a change back", () => {
  // `since` is what the owner does after the change. `then` holds the expected texts of `a.html`
  // and `new.css` once it is taken back; where the second is missing, `new.css` must be gone.
  test.each<[name: string, since: () => void, then: [string, string?], left: string[]]>([
    ["puts back what nobody else has touched", () => {}, [page], []],
    ["keeps what the owner has written elsewhere in the file", () => write("a.html", readFileSync(at("a.html"), "utf8").replace("555", "777")), [page.replace("555", "777")], []],
    ["keeps what he has written beside it in the same line", () => write("a.html", green.replace("Tea", "Green tea")), [page.replace("Tea", "Green tea")], []],
    ["leaves a file where he has changed the same words", () => write("a.html", green.replace("green", "blue")), [green.replace("green", "blue")], ["a.html"]],
    ["leaves a new file that he has gone on with", () => write("new.css", "h1 { color: red }"), [page, "h1 { color: red }"], ["new.css"]],
  ])("%s", async (_, since, [then, css], left) => {
    // The first is an edit of one file, the second a script.
    expect(await change("green", () => write("a.html", green), { only: ["a.html"] })).toEqual(["a.html"]);
    // It has the same request as the edit before it, so both are shown and taken back as one
    // change.
    expect(await change("green", () => write("new.css", "h1 {}"))).toEqual(["new.css"]);
    expect(await changes.show("green")).toMatchObject([
      { filePath: "a.html", change: "changed", addedLines: 1, removedLines: 1, patch: expect.stringContaining('+<h1 class="green">') },
      { filePath: "new.css", change: "added", patch: expect.stringContaining("+h1 {}") },
    ]);
    since();
    const changed = standing("a.html", "new.css");
    expect(await turnBack()).toMatchObject({ left, change: { request: "green", title: "Please: green", isTakenBack: true } });
    expect([readFileSync(at("a.html"), "utf8"), existsSync(at("new.css")) ? readFileSync(at("new.css"), "utf8") : undefined]).toEqual([then, css]);
    // The second time brings it back, and the third takes it again.
    expect(await turnBack()).toMatchObject({ left: [], change: { isTakenBack: false } });
    // The owner's own edits are in this snapshot too, so bringing the change back must not cost
    // him any of them.
    expect(standing("a.html", "new.css")).toEqual(changed);
    expect(await turnBack("green")).toMatchObject({ left, change: { isTakenBack: true } });
  });

  test("puts back each kind of change as it was, also with settings that would turn texts, and brings it again", async () => {
    // Each kind has its preparation, its change and the paths to compare. All of them happen
    // within one change, so they must not share paths.
    const kinds: Record<string, [before: () => void, work: () => void, files: string[]]> = {
      "renamed": [() => {}, () => renameSync(at("a.html"), at("b.html")), ["a.html", "b.html"]],
      "deleted with its folder": [() => write("deep/er/x.txt", "x"), () => rmSync(at("deep"), { recursive: true }), ["deep/er/x.txt"]],
      "private and deleted": [() => (write("key.txt", "x"), chmodSync(at("key.txt"), 0o600)), () => rmSync(at("key.txt")), ["key.txt"]],
      "a file in place of a folder": [() => write("x/y.txt", "y"), () => (rmSync(at("x"), { recursive: true }), write("x", "file")), ["x", "x/y.txt"]],
      "no text": [() => write("p.png", Buffer.from([137, 0, 255, 1])), () => write("p.png", Buffer.from([137, 0, 254])), ["p.png"]],
      "other line ends": [() => write("w.txt", "one\r\ntwo\r\n"), () => write("w.txt", "one\r\nthree\r\n"), ["w.txt"]],
      "made a program": [() => write("run.sh", "#!/bin/sh"), () => chmodSync(at("run.sh"), 0o755), ["run.sh"]],
      "linked elsewhere": [() => symlinkSync("a.html", at("link")), () => (rmSync(at("link")), symlinkSync("b.html", at("link"))), ["link"]],
      "a strange name": [() => write("ü \"a\"\tb.txt", "x"), () => write("ü \"a\"\tb.txt", "y"), ["ü \"a\"\tb.txt"]],
    };
    const state = () => Object.fromEntries(Object.entries(kinds).map(([kind, [, , files]]) => [kind, standing(...files)]));
    git("init", "-q");
    // With this setting git turns line ends on their way in and out of the repository, so a file
    // put back by a plain checkout could differ from what stood there.
    git("config", "core.autocrlf", "true");
    for (const [before] of Object.values(kinds)) before();
    const then = state();
    const changed = await change("work", () => Object.values(kinds).forEach(([, work]) => work()));
    expect(changed.toSorted()).toEqual(Object.values(kinds).flatMap(([, , files]) => files).toSorted());
    const after = state();
    expect(await turnBack()).toMatchObject({ left: [] });
    expect(state()).toEqual(then);
    await turnBack();
    expect(state()).toEqual(after);
  });

  test("merges line ends and letters as they are, and takes back a right alone", async () => {
    write("w.txt", Buffer.from("caf\xe9\r\ntwo\r\nthree\r\nfour\r\n", "latin1"));
    await change("work", () => (write("w.txt", Buffer.from("caf\xe9\r\n2\r\nthree\r\nfour\r\n", "latin1")), chmodSync(at("w.txt"), 0o755)));
    write("w.txt", Buffer.from("caf\xe9\r\n2\r\nthree\r\n4\r\n", "latin1"));
    await turnBack();
    expect(standing("w.txt")).toEqual(["644 caf\xe9\r\ntwo\r\nthree\r\n4\r\n"]);
  });

  test("reaches an older change under a newer one, and leaves ignored files and submodules alone", async () => {
    git("init", "-q");
    write(".gitignore", "ignored.json\ndist");
    write("ignored.json", "1");
    write("dist/x", "1");
    execFileSync("git", ["init", "-q", at("part")]);
    write("part/x", "1");
    await change("first", () => write("a.html", green), { only: ["a.html"] });
    symlinkSync("ignored.json", at("link.json"));
    // What is named is kept, ignored or not, and under whichever name.
    expect(await change("second", () => write("link.json", "2"), { only: ["./link.json"] })).toEqual(["ignored.json"]);
    // They stood there before, though git saw them only afterwards.
    expect(await change("third", () => (write("a.html", green.replace("six", "ten")), write(".gitignore", "\n")))).toEqual([".gitignore", "a.html"]);
    // The third change altered "six" in the same file, so the first has to be undone by merging
    // around it and not by restoring the old file.
    expect(await turnBack("first")).toMatchObject({ left: [] });
    expect(readFileSync(at("a.html"), "utf8")).toBe(page.replace("six", "ten"));
    await turnBack();
    await turnBack("second");
    expect([standing("a.html", "ignored.json", "dist/x", "part/x")]).toEqual([[`644 ${page}`, "644 1", "644 1", "644 1"]]);
    expect((await changes.list()).map(({ request, isTakenBack }) => [request, isTakenBack])).toEqual([["third", true], ["second", true], ["first", true]]);
  });
});

test("of two chats that change a project at once, each takes back its own", async () => {
  const script = await changes.begin({ request: "script", chat: "one", title: "" });
  write("made.txt", "by the script");
  await change("edit", () => write("a.html", green), { chat: "two", only: ["a.html"] });
  // The edit began and ended while the script was still open, and it has claimed `a.html`; the
  // script's change may name only the rest.
  expect(await changes.end(script)).toEqual(["made.txt"]);
  await turnBack("script");
  expect(standing("made.txt", "a.html")).toEqual(["none", `644 ${green}`]);
  await turnBack("edit");
  expect(standing("a.html")).toEqual([`644 ${page}`]);
  await expect(turnBack("none")).rejects.toThrow("isn't kept");
});

test("what was cut off is kept at the next look, and what is still at work isn't touched", async () => {
  const begun = await changes.begin({ request: "cut", chat: "", title: "Green", only: ["a.html"] });
  write("a.html", green);
  // An open change isn't listed while it is at work. Only once it is let go may a look at the list
  // complete it.
  expect(await changes.list()).toEqual([]);
  // As after a kill.
  letGoOfChange(begun);
  expect(await new ChangeStore(folder).list()).toMatchObject([{ request: "cut", title: "Green", files: ["a.html"], isTakenBack: false }]);
  // The look above has already recorded it, so ending it late must add nothing.
  expect(await changes.end(begun)).toEqual([]);
  await turnBack();
  expect(standing("a.html")).toEqual([`644 ${page}`]);
});

test("what a coding program has committed goes from the files, and the branch stays", async () => {
  const { tag } = await new CheckpointStore(folder).create("Before the coding agent", new Date());
  write("a.html", green);
  git("add", ".");
  git("commit", "-qm", "Green");
  expect(await changes.keepSince(tag, { request: "dir_1", chat: "", title: "Green" })).toEqual(["a.html"]);
  await turnBack();
  expect(standing("a.html")).toEqual([`644 ${page}`]);
  // Without `--all` this shows the branch alone: the checkpoint has left no commit there, and
  // taking the change back hasn't removed the agent's.
  expect(git("log", "--format=%s")).toBe("Green\n");
});

test("a folder that a repository around it ignores gets its own, a part of one doesn't", async () => {
  git("init", "-q");
  write(".gitignore", "drafts\nold");
  for (const name of ["drafts/a.txt", "shop/a.txt", "old/a.txt"]) write(name, "1");
  // Once tracked, `old/a.txt` belongs to the outer repository although its folder is ignored. So
  // `old` needs no repository of its own, unlike `drafts`.
  git("add", "--force", "old/a.txt");
  for (const part of ["drafts", "shop", "old"]) {
    const own = new ChangeStore(at(part));
    const begun = await own.begin({ request: "r", chat: "", title: "" });
    write(`${part}/a.txt`, "2");
    expect(await own.end(begun)).toEqual(["a.txt"]);
    await own.turnBack("r");
    expect(standing(`${part}/a.txt`)).toEqual(["644 1"]);
  }
  expect(standing("drafts/.git", "shop/.git", "old/.git")).toEqual(["folder", "none", "none"]);
});

test("an edit of what the repository holds only encrypted leaves nothing of it there", async () => {
  git("init", "-q");
  write(".gitattributes", "*.key filter=git-crypt\n");
  write("shop.key", "plain");
  // `shop.key` is named and changed, yet it is missing from the result: an edit of it is not
  // recorded, since its plain text would otherwise enter the repository.
  expect(await change("r", () => (write("shop.key", "new"), write("a.html", green)), { only: ["shop.key", "a.html"] })).toEqual(["a.html"]);
  expect(git("log", "--all", "--name-only", "--format=")).not.toContain("shop.key");
});

test("the title holds no secret that the owner has typed", async () => {
  await changes.begin({ request: "r", chat: "", title: "Sign in with password: Tulip!2024x\nand make it green" }).then((begun) => {
    write("a.html", green);
    return changes.end(begun);
  });
  expect((await changes.list())[0]?.title).not.toContain("Tulip");
  // The messages behind all refs are searched as well, since a title cleared only in the list
  // could still be readable in git.
  expect(git("for-each-ref", "--format=%(contents)")).not.toContain("Tulip");
});
