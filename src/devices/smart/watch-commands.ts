import { firstCharacters } from "#common/text/first-characters.ts";

/** Makes the watch run the line without showing it. */
const silently = "\u0010";
export const watchQuestion = "Run QA and give status";

/** Shows a message and buzzes. Callers have made up the words: nothing of them may become a command. */
export function notificationCommand(title: string, body: string): string {
  return `${silently}E.showMessage(${asText(body, 80)},${asText(title, 28)});Bangle.buzz(120);\n`;
}

/** Puts a small program onto the watch, by which the owner asks the studio. */
export function installCommand(): string {
  const program = [
    "g.clear();",
    'E.showPrompt("Ask Vyra Bot?",{title:"VYRA BOT"}).then(function(yes){',
    `if(yes)Bluetooth.println(JSON.stringify({t:"daravor",cmd:${JSON.stringify(watchQuestion)}}));load();});`,
  ].join("");
  const about = JSON.stringify({ id: "daravor", name: "Vyra Bot", src: "daravor.app.js" });
  return `${silently}require("Storage").write("daravor.app.js",${JSON.stringify(program)});`
    + `require("Storage").write("daravor.info",${JSON.stringify(about)});`
    + 'Bangle.buzz(200);E.showMessage("Vyra Bot App Installed on Watch!","VYRA BOT");\n';
}

function asText(text: string, longest: number): string {
  const clean = firstCharacters(text.normalize("NFC").replaceAll('"', "'").replace(/[\\\p{Cc}\u2028\u2029]/gu, " "), longest);
  return `"${clean.replace(/[^ -~]/gu, asWatchSign)}"`;
}

const plainSigns: Readonly<Record<string, string>> = { "€": "EUR", "–": "-", "—": "-", "‘": "'", "’": "'", "“": "'", "”": "'", "„": "'" };

/** Its letters are those of Western Europe, a byte each: "ü" sent as two would be shown as "Ã¼". */
function asWatchSign(sign: string): string {
  const code = sign.codePointAt(0) ?? 0;
  if (code >= 0xa0 && code <= 0xff) return `\\x${code.toString(16)}`;
  return plainSigns[sign] ?? sign.normalize("NFKD").replace(/[^ !#-[\]-~]/g, "");
}
