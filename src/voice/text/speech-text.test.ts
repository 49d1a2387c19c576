/*
 * Pins, string by string, what the voice gets to hear of a written reply. The first table holds
 * English text, the second other languages, where signs must not turn into English words. The
 * remaining tests cover headings, the text heard before, and the time taken by long runs of
 * blanks.
 */
import { expect, it } from "vitest";
import { cleanTextForSpeech } from "./speech-text.ts";

// Many rows depend on the order of the rules. In "C/D, and/or 24/7 -- 9 km/h" the unit has to
// become "per h" before the general rule for the slash, which would make it "km or h"; "24/7"
// stays, having digits on both sides. Other rows come in pairs that mark a border: "17." stays
// because neither 16 nor 18 is there, while "1." and "2." go.
it.each<[string, string]>([
  ["[laughs] That's *so* funny (giggles)", "<laugh> That's so funny <giggle>"],
  ["*soft sigh* fine < Long Pause > <breath>", "<sigh> fine <long pause> <short pause>"],
  ["<whisper>come closer</ whisper > now", "<whispering> come closer </whispering> now"],
  ["*whispers* come closer", "<whispering> come closer"],
  ["See https://shop.test/a_b?c=d, C:\\Users\\ann\\a.txt and [the page](https://shop.test/x_(y)).", "See, and the page."],
  ["It's at github.com/ann/tea, in ssh://shop.test/x, as 3f2a9c0d3f2a9c0d3f2a9c0d3f2a9c0d3f2a9c0d.", "It's at github.com, in, as."],
  ["请看https://shop.test/a。好", "请看 。好"],
  ["It opens at 9 [1][2](https://shop.test/a), says `rows[1]`【3†source】.", "It opens at 9, says rows 1."],
  ["- **Speed**: fast\n- **Price:** low", "Speed, fast. Price, low"],
  ["A -> B & C/D, and/or 24/7 -- 9 km/h", "A to B and C or D, and or 24/7, 9 km per h"],
  ["> [!NOTE]\n> Mind the cache.", "Mind the cache."],
  ["> 🌐 **Looking**\nDone. 🎉\n```js\nrun()\n```\n---\nReady `now`.", "Done. Ready now."],
  ["| Item | Value |\n|---|---|\n| Card | 42 |\n\nPaid.\n\na | b\n--|--\n1 | 2", "Paid."],
  ["It is in `Documents/Invoices 2026/` and `shop/plans`, with tea/coffee.", "It is in Invoices 2026 and plans, with tea or coffee."],
  ["Take `3/4` of it, or `1/2` cup, and run `npm run build/test`.", "Take 3/4 of it, or 1/2 cup, and run npm run build or test."],
  ["Tom &amp; Ann run `npm i && npm test` for the C# client, issue #42.", "Tom and Ann run npm i and npm test for the C sharp client, issue 42."],
  ["Done.<vyra_action>{\"tool\":\"x\"}</vyra_action> Next <vyra_media type=\"image\" src", "Done. Next"],
  ["I changed src/app/main.tsx and /home/ann/notes in __init__ for List<String>", "I changed main.tsx and notes in init for List"],
  ["Your key is sk-abcdefghijklmnopqrstuvwx, my password is Tulip!2024x.", "Your key is, my password is."],
  ["The password. It is Tulip!2024x. Your code is **482 913**.", "The password. It is. Your code is."],
  ["The discount code is 4711, your booking code 482913.", "The discount code is 4711, your booking code 482913."],
  ["✅ Cart works\n❌ Login fails\n**Total:** 4 €\n**Due:** now", "Cart works. Login fails. Total, 4 €. Due, now"],
  ["It's done :-) See you <3", "It's done See you"],
  ["- Rent is paid ✅\n- Open **Settings** > **Billing**", "Rent is paid. Open Settings, Billing"],
  ["17. The newest came <2 days ago.", "17. The newest came less than 2 days ago."],
  ["1. Open it.\n2. Pour the tea & close it at 5 pm EST, Müller said with a smile.", "Open it. Pour the tea and close it at 5 pm EST, Müller said with a smile."],
  ["Invoice 4711 is over 320 euros, says the code in main.ts.", "Invoice 4711 is over 320 euros, says the code in main.ts."],
])("%j is heard as %j", (text, heard) => {
  // Compares the exact string, so a doubled blank or a missing full stop fails too.
  expect(cleanTextForSpeech(text)).toBe(heard);
});

it("reads out headings only where the mode wants them, or where they are all that is said", () => {
  const text = "## Chapter One\n**In the woods:**\nIt rained.\n- **Speed**: fast";
  // Without the flag both headings vanish, as text stands below them. The bold word in the item is
  // no heading: it stays, with a comma behind it.
  expect(cleanTextForSpeech(text)).toBe("It rained. Speed, fast");
  // With the flag, the colon of "In the woods:" gives way to a full stop, and the label of the
  // item gets a full stop instead of the comma.
  expect(cleanTextForSpeech(text, true)).toBe("Chapter One. In the woods. It rained. Speed. fast");
  // This bold line reaches to the end of the text, so it counts as the message and is kept even
  // without the flag.
  expect(cleanTextForSpeech("**Ja**")).toBe("Ja.");
  // The full stop inside the stars makes the bold line a sentence, so it is never taken for a
  // heading, though more text follows.
  expect(cleanTextForSpeech("**Alles fertig.**\nMehr nicht.")).toBe("Alles fertig. Mehr nicht.");
});

// Outside English an arrow becomes a comma, "&" stays for the voice to read, and the numbers of a
// list are kept, since they are taken out of English text only.
it.each<[string, string]>([
  ["24. Dezember passt.", "24. Dezember passt."],
  ["Müller & Söhne und/oder Meier -> Erfolg", "Müller & Söhne und oder Meier, Erfolg"],
  ["# Stand\n\n1. Öffne den Deckel\n2. Drücke den Knopf", "1. Öffne den Deckel. 2. Drücke den Knopf"],
  ["Готово → дальше", "Готово, дальше"],
  ["¿Has visto el correo & la factura?", "¿Has visto el correo & la factura?"],
])("puts no English words into %j", (text, heard) => {
  expect(cleanTextForSpeech(text)).toBe(heard);
});

it("knows the language of a short sentence by what was heard before it", () => {
  // The third argument helps to judge the language but is not itself part of the result.
  expect(cleanTextForSpeech("Tee & Milch.", false, "Ich kaufe noch etwas ein.\n")).toBe("Tee & Milch.");
  // The words "el" and "les" stand only in code and in an address. Both are cut from the earlier
  // text before its language is judged, so they can't turn the sentence away from English.
  expect(cleanTextForSpeech("Tea & milk.", false, "It is non-stop: `el` in https://shop.test/es/el.\n```js\nfor (const el of les) {}\n```\n")).toBe("Tea and milk.");
});

it("takes no time over long runs of blanks", () => {
  const start = process.cpuUsage();
  // Both runs shrink before the slower patterns see them: the blanks to one, the line breaks to
  // two. The paragraph break then gives the full stop after "b".
  expect(cleanTextForSpeech(`a${" ".repeat(50_000)}b${"\n".repeat(50_000)}c`)).toBe("a b. c");
  // Measures processor time, which comes in microseconds, so the limit is one second and waiting
  // for other processes doesn't count.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(1_000);
});
