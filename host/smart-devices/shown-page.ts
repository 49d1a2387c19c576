/*
 * Builds the two pages that a screen can get, the handoff and the form for the PIN, as HTML text
 * around one shared frame. The frame inserts its content as it is, so foreign text has to be
 * escaped before it gets there.
 */
import type { ActiveHandoff } from "#common/operations/smart-device-operations.ts";
import { escapeHtml } from "#common/text/escape-html.ts";

const refreshSeconds = 5;

/** What a television shows: what the owner has handed to it last. Without a script, so that old ones show it too. */
export function shownPage(handoff: ActiveHandoff | null): string {
  // No handoff, or a field that is no text, gives an empty string, which the choices below treat
  // as absent.
  const text = (name: string) => escapeHtml(typeof handoff?.[name] === "string" ? handoff[name] : "");
  const [title, speak, url] = [text("title"), text("speak"), text("url")];
  // Empty parts leave no element behind: with a url alone, the page has the heading "From your
  // studio" and the link.
  const content = title || speak || url
    ? `<h1>${title || "From your studio"}</h1>${speak && `<p>${speak}</p>`}${url && `<p><a href="${url}" rel="noreferrer">${url}</a></p>`}`
    : "<h1>Ready</h1><p>What you hand to this television appears here.</p>";
  return page(content, `<meta http-equiv="refresh" content="${refreshSeconds}">`);
}

/**
 * Unlike the other page it doesn't reload itself, which would wipe out digits half entered. The
 * form names no target and so posts to the address it came from.
 */
export function pinPage(problem = ""): string {
  return page([
    "<h1>Which PIN?</h1><p>The studio shows it on your computer, in Settings, Devices.</p>",
    '<form method="post"><input name="pin" inputmode="numeric" autocomplete="off" autofocus aria-label="PIN"> <button>Connect</button></form>',
    problem && `<p role="alert">${escapeHtml(problem)}</p>`,
  ].join(""));
}

function page(content: string, head = ""): string {
  const style = "body{margin:0;min-height:100vh;display:grid;place-content:center;gap:1vw;padding:4vw;background:#101214;color:#f2f2f0;font:max(1rem,2.2vw)/1.5 system-ui,sans-serif}"
    + "h1{font-size:1.8em;margin:0}p{margin:.5em 0;overflow-wrap:anywhere}a{color:#9cc9ff}input,button{font:inherit;padding:.3em .6em;max-width:100%;box-sizing:border-box}";
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Studio</title><meta name="viewport" content="width=device-width">${head}<style>${style}</style></head><body><main>${content}</main></body></html>`;
}
