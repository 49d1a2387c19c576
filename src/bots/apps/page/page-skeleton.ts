import { appFramePolicy, appFrameSandbox } from "#common/bots/app-frame.ts";
import { escapeHtml } from "#common/text/escape-html.ts";
import { numberWithin, typedNumber, withoutThousandsDot } from "#common/text/typed-number.ts";
import { toPageScript } from "#platform/page-script/to-page-script.ts";
import { openAppDatabase, type AppData } from "./app-database.ts";
import { appStyles } from "./app-styles.ts";
import { connectApp } from "./connect-app.ts";
import { givePageFunctions } from "./page-functions.ts";
import { guardMarkup } from "./guard-markup.ts";
import { letCopy } from "./let-copy.ts";
import { letSave } from "./let-save.ts";
import { readCommas } from "./read-commas.ts";
import { takeNoPasswords } from "./take-no-passwords.ts";

export interface AppPage {
  title: string;
  /** HTML. */
  body: string;
  data: AppData;
}

/** A page that brings its own background expects the dark text that browsers begin with. */
const ownLook = /<(?:html|body)[\s>]|\bbody\s*\{[^}]*\bbackground/i;

/** A whole page, which shows what it holds before anything is asked of the studio. */
export function buildWorkspaceAppHtml({ title, body, data }: AppPage): string {
  return `<!doctype html>
<html lang="en"${ownLook.test(body) ? ' data-look="own"' : ""}>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title>
${firstScript()}
<script>${toPageScript(openAppDatabase, [data])}</script>
<script>globalThis.typedAmount = (text) => (${typedNumber})((${withoutThousandsDot})(text, (${numberWithin})(text)));${toPageScript(readCommas, [])};${toPageScript(letCopy, [])};${toPageScript(letSave, [])};${toPageScript(givePageFunctions, [])};${toPageScript(guardMarkup, [body])}</script>
<style>${appStyles}</style>
</head>
<body>
${body}
</body>
</html>
`;
}

/** A page that belongs to no bot: it keeps nothing, and nobody hears it. */
export function buildForeignPage(html: string): string {
  return `<!doctype html>${firstScript()}${html}`;
}

/** Every page gets it before anything of its own can run. */
function firstScript(): string {
  return `<script>${toPageScript(connectApp, [])};${toPageScript(takeNoPasswords, [])}</script>`;
}

/** The page as a file that any browser shows, closed off as in the studio: it holds what the bot keeps, and may be a model's work. */
export function buildAppCopy(page: AppPage, now = new Date()): string {
  const title = escapeHtml(page.title);
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta http-equiv="content-security-policy" content="${appFramePolicy}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>
body { display: flex; flex-direction: column; height: 100dvh; margin: 0; background: #0a0a0d; color: #a1a1aa; font: 13px/1.5 system-ui, sans-serif }
p { margin: 0; padding: 8px 12px }
iframe { flex: 1; border: 0 }
</style>
</head>
<body>
<p>A copy of ${escapeHtml(now.toLocaleString("en-GB", { dateStyle: "long", timeStyle: "short" }))}. To change something, open the app in the studio.</p>
<iframe title="${title}" sandbox="${appFrameSandbox}" srcdoc="${escapeHtml(buildWorkspaceAppHtml(page))}"></iframe>
</body>
</html>
`;
}
