import { toPageScript } from "#platform/page-script/to-page-script.ts";
import { escapeHtml } from "../templates/html.ts";
import { openAppDatabase, type AppData } from "./app-database.ts";
import { appStyles } from "./app-styles.ts";
import { connectApp } from "./connect-app.ts";
import { givePageFunctions } from "./page-functions.ts";

interface AppPage {
  title: string;
  /** HTML. */
  body: string;
  data: AppData;
}

/** A page that brings its own background expects the dark text that browsers begin with. */
const ownLook = /<(?:html|body)[\s>]|\bbody\s*\{[^}]*\bbackground/i;

/** A whole page, which shows what it holds before anything is asked of the studio. */
export function buildAppPage({ title, body, data }: AppPage): string {
  return `<!doctype html>
<html lang="en"${ownLook.test(body) ? ' data-look="own"' : ""}>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title>
<script>${toPageScript(connectApp, [])}</script>
<script>${toPageScript(openAppDatabase, [data])}</script>
<script>${toPageScript(givePageFunctions, [])}</script>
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
  return `<!doctype html><script>${toPageScript(connectApp, [])}</script>${html}`;
}
