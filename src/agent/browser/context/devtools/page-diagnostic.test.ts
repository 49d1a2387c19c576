// @vitest-environment happy-dom
import { runInNewContext } from "node:vm";
import { expect, it } from "vitest";
import type { PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { buildDevToolsDiagnosticScript, type DevToolsDiagnostic } from "./page-diagnostic.ts";

// The rows differ in where the text lies. A Next portal without a dialog gives "", even though its
// button has text, while a Vite overlay with an empty shadow root still gives the general message.
it.each([
  ["nextjs-portal", "<style>a {}</style><button>Open the tools</button>", ""],
  ["nextjs-portal", "<style>a {}</style><div data-nextjs-dialog>x is not defined</div>", "x is not defined"],
  ["vite-error-overlay", "<style>a {}</style><div class='window'>No such file</div>", "No such file"],
  ["vite-error-overlay", "", "Framework Error Overlay Active"],
])("reads of a <%s> with %s the error %j", async (name, content, error) => {
  const overlay = document.createElement(name);
  overlay.attachShadow({ mode: "open" }).innerHTML = content;
  document.body.replaceChildren(overlay);
  // The script sees just these four globals and the language's own. Without `localStorage`,
  // `Object.keys(undefined)` throws inside the script's own `try`, so the key lists come out
  // empty.
  const answer = (await runInNewContext(buildDevToolsDiagnosticScript(), { document, performance, location, innerWidth })) as PageScriptAnswer<DevToolsDiagnostic>;
  expect(answer).toMatchObject({ ok: true, value: { overlayText: error } });
});
