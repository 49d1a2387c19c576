/*
 * Tells whether a clause orders something, by looking for verbs of many languages. The lists are
 * joined into two patterns when the module loads: one is tied to the start of the clause, the
 * other finds its verb at any place. A clause is brought into two forms, its own letters and the
 * spelling of `asSpelledInAddress`, and one hit in either pattern is enough. Neither pattern has
 * the "g" flag, so `test` keeps no position between calls.
 */
import { asSpelledInAddress } from "../../text/as-spelled-in-address.ts";
import { change, make } from "../reach-rules.ts";

/** Where the verb comes first. Owners leave accents out, so these have none. */
const first = [
  change, make,
  "answer|ask|assign|attach|book|buy|call|cancel|close|copy|delete|enter|fill|forward|get|give|hide|inform|invite|keep|leave|let|log|mark|merge|move|order|pay|pick|place|post|put|publish|raise|refund|remind|remove|rename|renew|reply|reserve|save|schedule|send|set|share|sign|stop|switch|take|tell|thank|turn|use|write",
  "antworte?|bestelle?|bezahle?|buche?|danke?|fuge?|gib|kaufe?|kundige?|lege?|losche?|melde?|nimm|sage?|pack\\p{L}*|reserviere?|schicke?|schliesse?|sende?|setze?|stelle?|storniere?|trage?|uberweise?|verschiebe?|zahle?",
  "achete[rz]?|ajoute[rz]?|annule[rz]?|change[rz]?|commande[rz]?|deplace[rz]?|efface[rz]?|envoie|envoyez|ferme[rz]?|mets|mettez|note[rz]?|paie|paye[rz]?|prends|remercie[rz]?|reponds|repondez|reserve[rz]?|resilie[rz]?|supprime[rz]?",
  "acepta|agradece|agrega|anade|anula|borra|cancela|cierra|compra|confirma|contesta|elimina|envia|manda|marca|mete|mueve|paga|pide|pon|quita|reserva|responde",
  "adiciona|altera|apaga|atualiza|cria|encomenda|escreve|fecha|muda|passa|poe|remove|tira|aggiungi|annulla|cancella|chiudi|disdici|invia|metti|ordina|prenota|ringrazia|rispondi|sposta|togli",
  "antwoord|bedank|bestel|betaal|boek|geef|koop|leg|pas|plaats|reserveer|sluit|stuur|verplaats|verstuur|verwijder|verzet|wijzig|zeg|zet",
  "anuluj|daj|dodaj|dopisz|kup|napisz|odpisz|odpowiedz|odwolaj|oznacz|podziekuj|przelej|przenies|przesun|przypisz|umow|ustaw|usun|wpisz|wstaw|wyslij|zamknij|zamow|zapisz|zaplac|zarezerwuj|zmien|zwroc",
  "dej|napis|nastav|objednej|odpovez|odstran|oprav|podekuj|posli|presun|pridej|rezervuj|smaz|uloz|uprav|vloz|vytvor|zapis|zaplat|zmen|zrus",
  "add|adj|allitsd|foglalj|fizesd|irj|ird|javitsd|keszits|koszond|kuldd|kuldj|mentsd|modositsd|rendelj|tedd|tegyel|torold|valaszolj",
  "adauga|anuleaza|comanda|corecteaza|inchide|multumeste|muta|plateste|pune|raspunde|rezerva|schimba|scrie|sterge|trimite",
  "aflys|andra|avboka|bestall|bestil\\p{L}*|betala?|boka|endre|flytta?|gor|lagg|laeg|legg|opdater|opprett|opret|radera|ratta|skicka|skriv|slett?|spara|svara?|tacka|uppdatera",
  "ilmoita|kirjoita|korjaa|laheta|laita|lisaa|maksa|muuta|osta|paivita|peru|poista|siirra|sulje|tallenna|tilaa|vaihda|varaa|vastaa",
  "внеси|дай|добавь|забронируй|закажи|закрой|запиши|исправь|купи|напиши|обнови|оплати|ответь|отмени|отправь|перенеси|поблагодари|положи|поменяй|поставь|сделай|создай|сообщи|убери|удали",
  "видали|виправ|відповід\\p{L}+|додай|забронюй|закрий|замов|зміни|зроби|надішли|онови|повідом|подякуй|постав|прибери|скасуй|сплати|створи",
  "αγορασε|ακυρωσε|αλλαξε|απαντησε|βαλε|γραψε|διαγραψε|διορθωσε|κανε|κλεισε|παραγγειλε|πληρωσε|προσθεσε|σβησε|στειλε",
  "balas|bayar|beli|buat|ganti|hapus|jawab|kirim|masuk|pesan|pindah|simpan|tambah|tulis|tutup|ubah",
  "cap nhat|chuyen|dat|doi|gui|huy|luu|mua|sua|tao|them|thanh toan|tra loi|viet|xoa",
].join("|");
/** Where it comes last, or where no blank tells where words begin. */
const anywhere = new RegExp(
  "(?<!\\p{L})(?:ayir|degistir|duzelt|ekle|gonder|guncelle|iptal|kapat|kaydet|ode|sil|siparis ver|tasi|yap|yaz)(?:in|iniz|sene|er misin|ar misin|ir misin)?(?!\\p{L})"
    + "|(?<!\\p{L})(?:karo|kar ?do|bhej ?do|bhejo|likh ?do|likho|hata ?do|hatao|badal ?do)(?!\\p{L})|(?:करो|कर दो|करें|भेजो|भेज दो|लिखो|लिख दो|हटाओ|हटा दो|बदलो|बदल दो|जोड़ो|जोड़ दो)"
    + "|(?<!알려|보여|찾아|말해|확인해) ?(?:줘|주세요)(?!\\p{L})|(?:하세요|해라)(?!\\p{L})|(?<!どう)[てで](?:ください|下さい|くれ|おいて|ね)?(?!\\p{L})|お願い|[把帮幫]|回复|回覆|取消|写|改|加|订|買|买|删|发送|发给|关闭|创建|更新"
    + "|(?<!\\p{L})(?:اكتب|[أا]رسل|[أا]ضف|احذف|[أا]لغ|احجز|اطلب|ادفع|حو?ل|انقل|[أا]غلق|اشتر|سجل|ضع|صحح)(?!\\p{L})"
    + "|(?<!\\p{L})ת?(?:שלח|כתוב|הוסף|וסיף|מחק|בטל|הזמן|זמין|שלם|ענה|סגור|תקן|עדכן)(?!\\p{L})|ส่ง|เขียน|เพิ่ม|ลบ|เปลี่ยน|แก้|จอง|สั่ง|ซื้อ|ยกเลิก|ตอบ|จ่าย|สร้าง|ย้าย|บันทึก",
  "u",
);
/**
 * The list goes through the same respelling as the clause it is tested on, so that both sides
 * agree. Only signs and digits may stand before the verb: "1. Send it" passes. The short endings
 * take in pronouns written onto the verb, as in "mandame", which is "manda" and "me". The last
 * check wants the word to end there, so "ask" isn't found in "asking".
 */
const firstWord = new RegExp(`^\\P{L}*(?:${asSpelledInAddress(first)})(?:n|me|mi|nos|lo|la|le|les|los|las|te|ti|kan|om|op)?(?!\\p{L})`, "u");

/** Whether a clause begins or ends with a verb by which owners everywhere order something. */
export function hasOrderVerb(clause: string): boolean {
  // Neither pattern ignores case, so capitals have to go first. NFC joins letters that arrive in
  // parts, such as Korean syllables, into the whole ones that `anywhere` lists.
  const said = clause.toLowerCase().normalize("NFC");
  const spelled = asSpelledInAddress(said);
  // `anywhere` needs both forms: its Turkish verbs are written without accents, so "gönder" can
  // only match "gonder" once respelled, while verbs in other scripts stand there in their own
  // letters. "Bunu sil" fails at the first word and is found by "sil" behind it.
  return firstWord.test(spelled) || anywhere.test(said) || anywhere.test(spelled);
}
