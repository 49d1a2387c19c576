import { mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { bridgeTokenHeader } from "#common/net/media-bridge.ts";
import { chatArchiveFamily } from "../data/chat-archive.ts";
import { coldArchiveFamily } from "../data/cold-archive.ts";
import { openDatabase } from "../data/database.ts";
import { BridgeTokens } from "./bridge-tokens.ts";
import { removeForgottenFiles } from "./forgotten-files.ts";
import { MediaBridge } from "./media-bridge.ts";
import { mediaFamily } from "./media-family.ts";
import { MediaFiles } from "./media-files.ts";

/** Set where this machine's servers play services on the internet. */
const world = vi.hoisted(() => ({ isPublic: false }));
vi.mock("#common/net/private-address.ts", async (importOriginal) => {
  const real = await importOriginal<typeof import("#common/net/private-address.ts")>();
  return { ...real, isPrivateHost: (host: string) => !world.isPublic && real.isPrivateHost(host) };
});

const tokens = new BridgeTokens();
const servers: Server[] = [];
let folder: string;
let files: MediaFiles;
let bridge: string;
let service: string;

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener);
  servers.push(server);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

beforeAll(async () => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), "media-")));
  for (const name of ["project/docs", "downloads", "private"]) mkdirSync(join(folder, name), { recursive: true });
  writeFileSync(join(folder, "project/docs/page.html"), "<script>steal()</script>");
  writeFileSync(join(folder, "downloads/song one.mp3"), "0123456789");
  writeFileSync(join(folder, "private/key.txt"), "secret");
  symlinkSync(join(folder, "private/key.txt"), join(folder, "downloads/link.txt"));
  const folderWithin = (path: string) => {
    if (!path.startsWith(join(folder, "project"))) throw new Error("No project.");
    return path;
  };
  files = new MediaFiles({ attachments: join(folder, "attachments"), downloads: join(folder, "downloads"), bots: join(folder, "bots"), projects: { folderWithin } });
  const { read, upload } = new MediaBridge(files, tokens);
  bridge = await serve((request, response) => void (request.method === "POST" ? upload : read)(request, response));
  service = await serve((request, response) => {
    if (request.url === "/voice") return void response.writeHead(200, { "content-type": "text/html" }).end(`{"preview":"https:\\/\\/sound.test\\/a.mp3"}`);
    if (request.url === "/away") return void response.writeHead(302, { location: "http://127.0.0.1:1/" }).end();
    response.writeHead(200, { "content-type": "text/html", "set-cookie": "a=b" }).end("<script>steal()</script>");
  });
});

afterAll(() => {
  for (const server of servers) server.close().closeAllConnections();
  rmSync(folder, { recursive: true });
});

function read(parameters: Record<string, string>, headers: Record<string, string> = {}): Promise<Response> {
  return fetch(`${bridge}/?${new URLSearchParams({ token: tokens.mediaReadToken, ...parameters })}`, { headers });
}

it("hands out what the owner has opened, to those who know the token, and nothing that runs", async () => {
  const song = join(folder, "downloads/song one.mp3");
  const answers: [Record<string, string>, number][] = [
    [{ path: song }, 200],
    [{ path: pathToFileURL(song).href }, 200],
    [{ path: song, token: "" }, 403],
    [{ path: song, token: tokens.token }, 403],
    [{ path: join(folder, "private/key.txt") }, 404],
    [{ path: join(folder, "downloads/../private/key.txt") }, 404],
    [{ path: join(folder, "downloads/link.txt") }, 404],
    [{ path: join(folder, "downloads") }, 404],
    [{ path: "downloads/song one.mp3" }, 404],
    [{ path: "file://server/share/a.mp3" }, 404],
    [{ path: `/${song}` }, 404],
  ];
  for (const [parameters, status] of answers) expect((await read(parameters)).status, JSON.stringify(parameters)).toBe(status);
  const page = await read({ path: join(folder, "project/docs/page.html") });
  expect(page.headers.get("content-type")).toBe("text/plain; charset=utf-8");
  expect(page.headers.get("content-security-policy")).toMatch(/^default-src 'none'.*; sandbox$/);
});

it.each([
  ["bytes=2-4", 206, "234", "bytes 2-4/10"],
  ["bytes=7-", 206, "789", "bytes 7-9/10"],
  ["bytes=-2", 206, "89", "bytes 8-9/10"],
  ["bytes=5-99", 206, "56789", "bytes 5-9/10"],
  ["bytes=10-", 416, "", "bytes */10"],
  ["bytes=0-1,4-5", 200, "0123456789", null],
])("answers the range %s", async (range, status, text, contentRange) => {
  const answer = await read({ path: join(folder, "downloads/song one.mp3") }, { range });
  expect([answer.status, await answer.text(), answer.headers.get("content-range")]).toEqual([status, text, contentRange]);
});

it("reads media on the web, but nothing in the local network, and passes pages on as mere text", async () => {
  expect((await read({ url: service })).status).toBe(502);
  expect((await read({ url: "file:///etc/passwd" })).status).toBe(502);
  world.isPublic = true;
  const page = await read({ url: service });
  expect([page.headers.get("content-type"), page.headers.get("set-cookie")]).toEqual(["text/plain; charset=utf-8", null]);
  expect(await (await read({ url: `${service}/voice`, type: "audio" })).text()).toContain("can't be reached");
  world.isPublic = false;
});

it("stores files whole or not at all, under names of their own", async () => {
  const send = (query: string, body: string, headers: Record<string, string> = { [bridgeTokenHeader]: tokens.token }) =>
    fetch(`${bridge}/${query}`, { method: "POST", headers, body }).then((answer) => answer.json());
  await expect(send("?name=a.txt", "a", {})).rejects.toThrow();
  const first = await send(`?name=${encodeURIComponent("../a b.txt")}`, "first");
  expect(first).toEqual({ ok: true, filePath: join(folder, "attachments/_a b.txt"), mediaUrl: expect.stringContaining("/api/bridge/media?path=") });
  expect(await send("", JSON.stringify({ name: "a.bin", dataUrl: "data:;base64,AAEC" }))).toMatchObject({ ok: true });
  expect([...readFileSync(join(folder, "attachments/a.bin"))]).toEqual([0, 1, 2]);
  const { saveMediaAttachment } = mediaFamily(files, tokens)();
  expect(await saveMediaAttachment({ name: "a.bin", textContent: "text" })).toMatchObject({ filePath: join(folder, "attachments/a (1).bin") });
  expect(await saveMediaAttachment({ name: "x", filePath: join(folder, "private/key.txt") })).toMatchObject({ ok: false });

  const broken = new AbortController();
  const endless = new ReadableStream({ pull: (controller) => (controller.enqueue(new Uint8Array(9)), new Promise((resolve) => setTimeout(resolve, 5))) });
  setTimeout(() => broken.abort(), 100);
  const options = { method: "POST", headers: { [bridgeTokenHeader]: tokens.token }, body: endless, duplex: "half", signal: broken.signal };
  await expect(fetch(`${bridge}/?name=half.txt`, options as RequestInit)).rejects.toThrow();
  await vi.waitFor(() => expect(readdirSync(join(folder, "attachments"))).not.toContain("half.txt"));
});

it("removes old files that no message names any more, and nothing it isn't sure of", async () => {
  const store = join(folder, "store");
  mkdirSync(store);
  const names = ["lost.png", "new.png", "voice.mp3", "sent (1).png", "archived.mp4", "notes.txt"];
  for (const name of names) writeFileSync(join(store, name), "");
  for (const name of names) if (name !== "new.png") utimesSync(join(store, name), 0, 0);
  const { database } = openDatabase(":memory:");
  const message = (id: string, name: string) => ({ id, role: "user", content: "", timestamp: 1, attachments: [{ filePath: `/moved since/${name}` }] });
  await chatArchiveFamily(database)().chatArchiveSaveSessions([{ id: "c", createdAt: 1, messages: [message("1", "sent (1).png"), { id: "2" }] }]);
  await coldArchiveFamily(database)().chatColdAppend({ sessionId: "c", messages: [message("3", "archived.mp4")], capsules: [] });
  for (const setAside of ["studio.db.damaged-1", "studio.db.earlier-1"]) {
    writeFileSync(join(folder, setAside), "");
    removeForgottenFiles(store, { path: folder, database });
    expect(readdirSync(store)).toHaveLength(names.length);
    rmSync(join(folder, setAside));
  }
  removeForgottenFiles(store, { path: folder, database });
  expect(readdirSync(store)).toEqual(names.slice(1).toSorted());
});

it("reads the text of a document, and gives up on what is none", async () => {
  const { extractPdfText } = mediaFamily(files, tokens)();
  const pdf = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>endobj
4 0 obj<</Length 63>>stream
BT /F1 24 Tf 20 100 Td (Assam tea) Tj 150 0 Td (4.50) Tj ET
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Root 1 0 R>>`;
  expect(await extractPdfText({ dataUrl: `data:application/pdf;base64,${btoa(pdf)}` })).toEqual({ text: "Assam tea\t4.50" });
  expect(await extractPdfText({ dataUrl: "data:application/pdf;base64,AAAA" })).toEqual({ text: "" });
  expect(await extractPdfText({ filePath: join(folder, "private/key.txt") })).toEqual({ text: "" });
});

it("reads a text file in the letters that it was written in", async () => {
  const { readTextFile } = mediaFamily(files, tokens)();
  const read = async (name: string, ...bytes: number[]) => {
    writeFileSync(join(folder, name), Uint8Array.from(bytes));
    return (await readTextFile({ filePath: join(folder, name) })).text;
  };
  expect(await read("downloads/new.csv", 0xc3, 0xbc)).toBe("ü");
  expect(await read("downloads/old.csv", 0xfc, 0x80)).toBe("ü€");
  expect(await read("downloads/program", 0x41, 0)).toBe("");
  expect(await read("private/list.csv", 0x41)).toBe("");
});
