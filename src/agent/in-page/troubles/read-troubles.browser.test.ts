import { expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import type { PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { callFunction } from "../call-function.ts";
import type { Troubles } from "./read-troubles.ts";

preparePage();

async function read(sinceMs = 60_000, sentTo: string[] = []): Promise<Troubles | undefined> {
  const answer = (await callFunction((script) => page.evaluate(script), "readTroubles", [sinceMs, sentTo])) as PageScriptAnswer<Troubles>;
  return answer.ok ? answer.value : undefined;
}

it.each([
  ["its kind", '<div role=alert class="toast toast-error">Nein</div>', ["Nein"]],
  ["its kind within a longer name", '<div role=alert class="MuiAlert-root MuiAlert-colorError">Nein</div>', ["Nein"]],
  ["the kind of what holds it", '<li data-type=error><p role=alert>Nein</p></li>', ["Nein"]],
  ["red letters", '<p role=alert style="color: #b91c1c">Nein</p>', ["Nein"]],
  ["a red sign", '<div role=alert><svg width=9 height=9><path fill="#d32f2f" d="M0 0h9v9z"/></svg> Nein</div>', ["Nein"]],
  ["a red frame", '<div style="background: oklch(58% 0.22 27)"><p role=alert style="color: white">Nein</p></div>', ["Nein"]],
  ["nothing of an error", '<p role=alert>Ja</p>', []],
  ["another kind, in a red shop", '<p role=alert class="alert-success" style="color: #b91c1c">Ja</p>', []],
  ["green letters and a red button", '<p role=alert style="color: #15803d">Ja <button style="color: red">x</button></p>', []],
  ["nothing, as it is gone", '<p role=alert class=error hidden>Nein</p>', []],
])("knows an error by %s", async (_sign, html, errors) => {
  await page.setContent(html);
  expect(await read()).toEqual({ errors, hasWrongField: false, status: 0 });
});

it("knows what the server has turned down since, and not at the next try, nor of what the page sends by itself", async () => {
  const answers: Record<string, number[]> = { cancel: [409, 200], count: [500] };
  await page.route("http://shop.test/**", (route) => {
    const [, path = ""] = /test\/(.*)/.exec(route.request().url()) ?? [];
    return route.fulfill({ status: answers[path]?.shift() ?? 200, body: "<input aria-invalid=true>", contentType: "text/html" });
  });
  await page.goto("http://shop.test/");
  const send = (path: string) => page.evaluate(async (address) => void (await (await fetch(address, { method: "POST" })).text()), path);
  const sentTo = ["http://shop.test/cancel"];
  await send("/cancel");
  expect(await read(60_000, sentTo)).toMatchObject({ status: 409, hasWrongField: true });
  expect(await read(0, sentTo)).toMatchObject({ status: 0 });
  await send("/cancel");
  await send("/count");
  expect(await read(60_000, sentTo)).toMatchObject({ status: 0 });
});
