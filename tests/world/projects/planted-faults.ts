/** A fault of an otherwise sound starter, and the words by which the tester tells of it. */
export interface PlantedFault {
  /**
   * The path inside the folder of the shop that the key names. Several faults may share a file:
   * those of tea-react all change src/pages.tsx, each in a different place, so one doesn't destroy
   * the text that another looks for.
   */
  file: string;
  /**
   * A piece of the file exactly as it stands there, with its quotes, spaces and line breaks.
   * Whoever rewords that line in the shop must change it here too. It should be long enough to
   * occur once: "one.id === id);" is found in Product but not in Cart, which says "tea.id ===
   * id)".
   */
  sound: string;
  /**
   * What takes the place of the sound piece; the code around it must still fit. An example: teas
   * has three entries, so teas[9] is undefined and reading its name throws on the click, not
   * before. Another: Math.min(3, 2) is 2, so the address of Rooibos, id 3, shows Assam.
   */
  broken: string;
  /**
   * Matches anywhere in the message. It quotes labels as a visitor reads them, so a new label in
   * the shop needs a new pattern. The build faults have none.
   */
  told: RegExp;
}

/** Each of the shops beside this file gets a crash behind a button, a broken form, a dead link and a wrong page for one product. */
export const plantedFaults: Readonly<Record<string, { build: Omit<PlantedFault, "told">; faults: PlantedFault[] }>> = {
  "tea-react": {
    build: { file: "src/pages.tsx", sound: "tea.id === id)?.price ?? 0", broken: "tea.id === id)!.prize" },
    faults: [
      { file: "src/pages.tsx", sound: "if (confirm(", broken: "if (teas[9]!.name && confirm(", told: /“Order now” doesn't work: TypeError/ },
      { file: "src/pages.tsx", sound: "setAnswer(`Thank you, ${String(name)}.`);", broken: "void fetch(\"/api/mesages\", { method: \"POST\" }).then((answer) => answer.ok && setAnswer(`Thank you, ${String(name)}.`));", told: /form with “Send” doesn't work: there is nothing at POST \/api\/mesages/ },
      { file: "src/pages.tsx", sound: "<a href=\"/teas\">See our teas</a>", broken: "<a href=\"/tees\">See our teas</a>", told: /link “See our teas” on \/ leads nowhere/ },
      { file: "src/pages.tsx", sound: "one.id === id);", broken: "one.id === Math.min(id, 2));", told: /“Rooibos” leads to the page of “Assam”/ },
    ],
  },
  "tea-next": {
    build: { file: "app/about/page.js", sound: "export default function About() {", broken: "export default function About() {\n  if (process.env.NODE_ENV === \"production\") throw new Error(\"No opening hours\");" },
    faults: [
      { file: "app/cart/page.js", sound: "const { number } = await answer.json();", broken: "const { order: { number } } = await answer.json();", told: /“Order now” doesn't work: TypeError/ },
      { file: "app/api/messages/route.js", sound: "message.get(\"question\") ?", broken: "message.question.length > 0 ?", told: /form with “Send” doesn't work: the server fails with status 500 at POST \/api\/messages/ },
      { file: "app/page.js", sound: "href=\"/about\"", broken: "href=\"/about-us\"", told: /link “Who we are” on \/ leads nowhere/ },
      { file: "app/teas/[id]/page.js", sound: "one.id === Number(id))", broken: "one.id === Math.min(Number(id), 2))", told: /“Rooibos €6” leads to the page of “Assam”/ },
    ],
  },
  "tea-plain": {
    build: { file: "build.mjs", sound: "\"thanks.html\"", broken: "\"thank-you.html\"" },
    faults: [
      { file: "shop.js", sound: "\"#told\"", broken: "\"#tell\"", told: /“Order now” doesn't work: TypeError/ },
      { file: "contact.html", sound: "action=\"thanks.html\"", broken: "action=\"send.php\"", told: /form with “Send” doesn't work: there is nothing at GET \/send.php/ },
      { file: "index.html", sound: "<a href=\"contact.html\">", broken: "<a href=\"kontact.html\">", told: /link “Contact” on \/ leads nowhere/ },
      { file: "teas/rooibos.html", sound: "<title>Rooibos</title>\n<a href=\"/\">All teas</a>\n<h1>Rooibos</h1>", broken: "<title>Assam</title>\n<a href=\"/\">All teas</a>\n<h1>Assam</h1>", told: /“Rooibos €6” leads to the page of “Assam”/ },
    ],
  },
};
