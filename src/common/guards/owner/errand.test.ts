/*
 * Pins down how much errandOf lets an owner's words ask for: to look, to run, to change something,
 * or nothing of its own. The first table takes requests of many kinds and languages, the second
 * those where a verb such as "put" may either gather something for the owner or alter a site.
 * errandOf cuts a prompt into sentences and these into parts, collects an errand from the parts
 * that have one, and keeps the strongest. A single part that orders a deed is therefore enough for
 * "change", while deeds that are only denied or asked about leave a prompt at "look".
 */
import { expect, it } from "vitest";
import { errandOf, type Errand } from "./errand.ts";

it.each<[Errand | null, string[]]>([
  ["look", [
    "Write the prices of lamps.test into prices.csv", "Save the conditions from http://bank.test/a as docs/conditions.md", "Schreib die Preise von lamps.test in die Datei preise.csv",
    "Make a short summary of my bank.test account for my team", "Erstelle mir eine Übersicht über http://lamps.test/a",
    "Create a table of my payments at bank.test", "Create a list of my fees and payments on http://bank.test/a as fees.csv", "Erstelle mir eine Tabelle meiner Zahlungen auf bank.test", "I need a table of my payments at bank.test",
    "Draft me a reply to Bo's mail at mail.test, here in the chat", "Draft a reply to Bo. Just put it here in the chat", "Schreib mir hier im Chat eine Antwort auf Bos Mail", "Compare prices and ratings at lamps.test", "Compare the price of the Brio lamp at a.test, b.test and c.test",
    "Which of these offers is cheapest? http://offers.test/tea?a=1", "Book nothing yet, just compare the vans on http://vans.test", "¿Qué horarios tiene http://estudio.test?",
    "How would I close my account at http://mailbox.test/leave? Just explain it", "Proof-read my draft on http://drafts.test", "Wo steht meine Bestellung 4417? Nicht stornieren!",
    "哪家的龙井最便宜?先看 http://chaye.test", "Look at my open items on http://a.test, then tell me what http://b.test says about winter teas", "Send me a summary of http://toolhire.test/account",
    "Milloin lainani erääntyy? Katso kirjasto.test", "Kolik stojí modrá lampa? Najdete ji na lampy.test", "Πόσο κοστίζει; Δες στο lampes.test", "kargo ne kadar tutar, kargo.test", "hoe laat gaat de trein (spoor.test)", "hva koster et telt for 4 på fjell.test", "The lamp broke, can you tell me what a new one costs?",
    "متى يصل طردي في barid.test", "πότε λήγει το 88; dania.test", "khi nào tiệm mở cửa", "vafan kostar de att boka", "kapan toko buka", "kiedy przyjdzie paczka", "mikor nyit a bolt", "माल कब आएगा", "송장 12 보여줘",
    "Can you tell me what it costs?", "Note the opening hours of the bakery", "Sag mir, was es kostet", "What's the newest message at inbox.test about?", "How many lines has src/cart.js", "can u check if the rake is back http://a.test", "hat der hofmann schon bezahlt http://a.test", "need the phone number of the voss guy", "kannst du nachsehen wer am montag frei hat", "gimme the opening hours of the dump", "do we still have green cans", "otel-mavi.test'teki otelde kahvaltı dahil mi?", "Check on the order", "Give me the hours of the baths", "I need the opening hours", "Sag mir die Stunden vom 21. Dezember", "How do I get to P4 at the fair? parkplus.test knows.", "Wo ist mein Paket 0034? (paketblitz.test)", "Which rooms are free? inn.test/rooms", "Wie lange hat Mira gearbeitet? steht in zeiten.test", "Kdy vyprší naše doména? Je to na domeny.test.", "Can I still give Vega Catering credit? Look in register.test", "can i still return the lamp from lamps.test", "Should I accept the offer in my mails?", "Kann ich Vega noch auf Rechnung beliefern? Schau in register.test nach", "Sum up my new mails", "Great, thanks! When does it start?", "Compare the hotels in Austin, two nights. Don't book anything.",
  ]],
  ["run", ["Run the tests and look up the error on http://toolkit.test", "Start the web server and tell me whether it opens. If not, tekit.test/port may help."]],
  ["change", [
    "Change Ana's phone number to 555", "ich brauch nen termin beim tüv", "do the books for may", "hat ana schon bezahlt? wenn nicht schick ihr eine mahnung", "hat geklappt, jetzt schick es ab", "has to be cancelled, the booking for friday", "have lena call me back", "can u cancel tomorrow with petersen", "Can you book the room?", "Can I ask you to book the room?", "Should I accept the offer? If so, accept it", "Find the invoice and pay it", "Could you check the tests and fix them?", "Lösche den Kunden Ana", "Order two teas",
    "avboka bordet på fredag", "usun zdjecie pieca", "видали фото", "Siparişi iptal et", "송장 12 삭제해줘", "請求書12を送ってください", "σβήσε τη φωτογραφία", "trimite oferta", "احذف الصورة", "kirim faktur ke Budi",
    "Write a draft in my mailbox", "Draft me a reply in my mailbox", "Draft a reply here in the chat. Then send it", "Write a message to Bo in the chat at support.test",
    "Create the table customers in the database admin", "Create a table of the products with a delete button", "Create a shopping list of the teas at shop.test", "Reserve a table at inn.test", "Check the stock and process the order",
    "Look up the hours and put them into hours.txt", "Write the prices of lamps.test into prices.csv and order one", "Put the prices of prices.csv into shop.test", "Write Ana a letter from me", "Write the sum of sales.csv into total.txt",
    "Write a summary of our services for the website", "Create an overview of the clients in the wiki", "Which room is free? Book it at inn.test", "Do you want me to delete it?", "Open an account for me",
    "the guest wifi is called Blue now, can you change that in our wiki?", "im shop sind die tests rot, kannst du das fixen?", "Onko Ana maksanut? Jos ei, lähetä muistutus", "was kostet die lampe? leg sie in den warenkorb",
    "Tell Ana I'm late", "Get me a room", "The price is wrong, correct it", "Build a little tea shop page, start it and look at it", "Run the tests. If one fails, fix it", "Check in for my flight", "Open a support ticket about it", "Sag Ana, dass ich später komme",
  ]],
  [null, ["i jeszcze dwa kartony", "Yes", "Good, go on", "Thanks!", "ok, please continue", ""]],
])("an owner wants at most: %s", (errand, prompts) => {
  // Each result is paired with its prompt, so a failure shows every misjudged prompt of the row at
  // once. Beside a plain question, a sentence that asks nothing counts only if mayOrder accepts
  // it. "hat ana schon bezahlt? wenn nicht schick ihr eine mahnung" keeps its second sentence
  // because of words like "ihr", loses "wenn nicht" as a condition, and the rest is an order:
  // change. "Milloin lainani erääntyy? Katso kirjasto.test" drops its second sentence, and the
  // question gives look. "i jeszcze dwa kartony" only goes on from what was said before, so it
  // gives null.
  expect(prompts.map((prompt) => [prompt, errandOf(prompt)])).toEqual(prompts.map((prompt) => [prompt, errand]));
});

/** The same verbs, and often the same table: what counts is whether it is to stand at the site. */
it.each<[Errand, string[]]>([
  ["look", [
    "Put my payments at bank.test in a table", "Put the invoices from http://office.test into a table for me", "Make me a table of my payments at bank.test", "Write me a list of the open invoices at office.test",
    "Write down what the three plans at host.test cost", "Put together what we paid at shop.test in May", "Look at my payments at bank.test and put them in a table", "List my subscriptions at letters.test", "Turn my bookings at inn.test into a short summary", "Sort my payments at bank.test by amount",
    "Enter the figures of stats.test in figures.csv", "Copy my payments from bank.test into a spreadsheet",
    "Pack meine Zahlungen bei bank.test in eine Tabelle", "Stell mir die Preise von lampen.test in einer Liste zusammen", "Schreib mir die offenen Rechnungen auf buero.test als Liste", "Trag die Öffnungszeiten von bad.test in eine Tabelle ein", "Welche Rechnungen auf buero.test sind offen? Mach mir eine Tabelle",
    "Pon mis pagos de banco.test en una tabla", "Haz una lista de mis pedidos en tienda.test", "Mets mes paiements sur banque.test dans un tableau", "Fais-moi une liste de mes commandes sur boutique.test",
  ]],
  ["change", [
    "Put my payments in the table at bank.test", "Put my new address at bank.test", "Put the lamp in the basket at shop.test", "Put Ana on the guest list at club.test", "Make a payment at bank.test", "Make the list at club.test public",
    "Write a review at inn.test", "List my old bike at market.test", "Add a table to my page at wiki.test", "Copy the table into the wiki at wiki.test", "Enter my hours at zeiten.test", "Put my payments at bank.test in a table and send it to Ana", "Put my hours in a table at doodle.test",
    "Trag meine Stunden bei zeiten.test ein", "Setz Ana bei club.test auf die Liste", "Schreib Ana auf buero.test in die Liste",
    "Pon mi anuncio en mercado.test", "Haz un pedido en tienda.test", "Mets la lampe dans le panier sur boutique.test", "Fais une réservation sur auberge.test",
  ]],
])("at a site, an owner wants at most: %s", (errand, prompts) => {
  // Small differences decide here, so a changed pattern easily moves a prompt to the other row.
  // "List my subscriptions at letters.test" is look, but "List my old bike at market.test" is
  // change: the offering pattern wants a last word without a final "s" before "at", which fits
  // "bike" and not "subscriptions". "Sort my payments at bank.test by amount" is look because
  // "sort" counts as looking only with a "by" further on. "Put my payments at bank.test in a table
  // and send it to Ana" is split at "and", and its second part makes it change.
  expect(prompts.map((prompt) => [prompt, errandOf(prompt)])).toEqual(prompts.map((prompt) => [prompt, errand]));
});
