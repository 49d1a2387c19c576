import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { RealChrome } from "./real-chrome.ts";

const folder = mkdtempSync(join(tmpdir(), "daravor-chrome-"));
let server: Server;
let site: string;
let chrome: RealChrome;

const pages: Record<string, string> = {
  "/news": `<title>News</title><a href="/terms" target="_blank" style="position:absolute;inset:0">Terms</a>`,
  "/terms": `<title>Terms</title><button style="position:absolute;inset:0" onclick="document.title = confirm('Agreed?')">Agree</button>`,
};

beforeAll(async () => {
  server = createServer(({ url = "", headers }, response) => {
    response.setHeader("content-type", "text/html");
    if (url === "/sign-in") response.setHeader("set-cookie", "session=of-the-owner; HttpOnly");
    response.end(url === "/who" ? `<title>${headers.cookie ?? "nobody"}</title>` : pages[url]);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  site = `http://shop.test:${(server.address() as AddressInfo).port}`;
  vi.stubEnv("DISPLAY", ":0");
  chrome = new RealChrome({
    profilesFolder: join(folder, "chrome-profiles"), downloadsFolder: join(folder, "downloads"),
    // In windows, as the owner has it, but on a screen that nobody sees.
    extraFlags: ["--host-resolver-rules=MAP *.test 127.0.0.1", "--ozone-platform=headless", "--ozone-override-screen-size=1280,800"],
  });
});

afterAll(async () => {
  await chrome.close();
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

const titles = () => chrome.describe().tabs?.map(({ title }) => title);

test("each account has a profile of its own, also when two are written alike", async () => {
  const accounts = ["ana.b@tea.test", "ana-b@tea.test"];
  await chrome.open({ url: `${site}/sign-in`, accountEmail: accounts[0] });
  for (const accountEmail of accounts) await chrome.open({ url: `${site}/who`, accountEmail });
  await vi.waitFor(() => expect(titles()?.slice(1)).toEqual(["session=of-the-owner", "nobody"]));
  expect(readdirSync(join(folder, "chrome-profiles"))).toEqual(["ana_b_tea_test", "ana_b_tea_test_2"]);

  const { tabs, instanceCount } = await chrome.close("ana_b_tea_test");
  expect([tabs?.length, instanceCount]).toEqual([1, 1]);
  expect(await chrome.close()).toMatchObject({ ok: true, tabs: [], instanceCount: 0, activeTargetId: "" });
}, 60_000);

test("the agent follows what its click opens, answers its dialog, and hears that the owner has closed the browser", async () => {
  await chrome.open({ url: `${site}/news` });
  await vi.waitFor(() => expect(titles()).toEqual(["News"]));
  expect(await chrome.navigate({ url: "http://169.254.169.254/" })).toMatchObject({ ok: false, error: expect.stringContaining("blocked") });
  await chrome.activeTab?.perform({ kind: "click", x: 50, y: 50 });
  await vi.waitFor(() => expect(chrome.describe().tabs).toMatchObject([{ title: "News" }, { title: "Terms", isActive: true }]));

  await chrome.activeTab?.perform({ kind: "click", x: 50, y: 50 });
  const enter = { key: "Enter", code: "Enter", keyCode: 13, location: 0, isRepeat: false };
  const modifiers = { shift: false, control: false, alt: false, meta: false };
  for (const type of ["keyDown", "keyUp"] as const) chrome.activeTab?.dispatch({ type, ...enter, modifiers });
  await vi.waitFor(() => expect(titles()).toEqual(["News", "true"]));

  await Promise.all((chrome.describe().tabs ?? []).map((tab) => chrome.closeTab(tab)));
  expect(chrome.describe()).toMatchObject({ ok: true, tabs: [], instanceCount: 0 });
  expect(await chrome.open({ url: `${site}/news` })).toMatchObject({ ok: true, instanceCount: 1 });
});
