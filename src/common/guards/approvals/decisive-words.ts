/*
 * Word lists in many languages become regular expressions that tell which decisive act a text
 * names, such as paying, agreeing or removing. The lists are joined by kind, not by language, once
 * when the module loads, so a text is tested against all languages together and nobody has to know
 * the page's language. `canCostMoney` weighs several kinds against prices and fields around a
 * button, while the address guard takes the `source` of some patterns and respells them for links.
 * The patterns ignore no case, so callers must lower the text first. None has the "g" flag, so
 * these shared objects keep no position between calls to `test`.
 */
import { asRead } from "../../text/as-read.ts";

/**
 * How buttons in many languages say that they do what can't be undone. "…" stands for any ending of a word. These only ever add a
 * question: a page in a language that is missing here is judged by its fields.
 */
interface DecisiveWords {
  /** They mean it wherever they stand. */
  pay: string;
  /** They mean it beside a price: who accepts an offer there owes it. */
  buy: string;
  /** They mean it in a form or dialog with a total, or with fields for a card or a bank account. */
  agree: string;
  /** What is bought or booked: who agrees to it on a page with a total pays, whatever stands in the form. */
  deal: string;
  /**
   * They take something away or end it. In English, "cancel" and "close" count only with their
   * object: "cancel my booking" matches, a bare "cancel" doesn't, since that may just shut a
   * dialog. `canCostMoney` also blanks out what this matches before it looks for `deal` and `buy`
   * words. "cancel order" then leaves nothing of "order" behind; otherwise a price beside the
   * button would make the cancellation look like a purchase. A phrase added here therefore also
   * hides its words from those two tests.
   */
  remove: string;
  /**
   * They put something before others. `canCostMoney` doesn't read this kind; the address guard
   * joins it with `sharing` into one pattern. English "post" counts only at the very start of the
   * text or right after "·", because elsewhere it is mostly a noun: "post" matches, "blog post"
   * doesn't.
   */
  publish: string;
}

/**
 * An entry covers one language or several together, and each value is a piece of regular
 * expression in lower case, with "|" between its alternatives. Lookarounds keep out harmless uses:
 * "refund" counts as paying, but "refund policy" and "claim a refund" don't. A word may stand
 * under several kinds, as "plaatsen" does under `agree` and `publish`, since each kind is tested
 * by itself. Leave no value empty and no stray "|": that adds an empty alternative, which matches
 * even an empty text. A piece with broken syntax throws while the module loads, and so stops
 * everything that imports it.
 */
const languages: readonly DecisiveWords[] = [
  {
    pay: "pay|buy now|buy it now|place (?:an? |your |the |my )?(?:order|bid|bet|trade)|order now|donate|bid|checkout and pay|(?:run|submit|approve) (?:\\w+ ){0,2}payroll|(?:send|transfer|wire|withdraw|release) (?:the )?(?:money|funds|payment(?! (?:link|reminder|request)))|top up|add (?:credit|funds|money)|charge|(?<!(?:ask for|claim|get|request|want) (?:an? |my |the )?)refund(?! (?:details|history|policy|requests?|status))",
    buy: "accept|approve|renew|reorder|hire|boost|promote|(?:launch|start) (?:the |my )?campaign|add (?=[$€£])|extend (?:the |my )?(?:booking|contract|hire|lease|licen[cs]e|plan|policy|rental|stay)|buy|purchase|order(?! (?:by|details|history|number|status))|book|reserve|rent|subscribe|upgrade|invest|trade|sell|swap|transfer|start (?:free )?(?:trial|membership|plan)",
    agree: "agree…|accept|approve|authori[sz]e|complete|confirm|finali[sz]e|finish|ok|okay|submit|yes|place|send|enroll?|sign up|register(?! (?:an? |the )?(?:bill|expense|invoice|payment|receipt|sale))",
    deal: "order|booking|reservation|purchase",
    remove: "delete…|cancel (?:my |your |the |this )?(?:order|booking|reservation|appointment|hire|rental|trip|flight|ticket|delivery|policy)|erase|wipe|destroy|deactivate|terminate|revoke|empty (?:the )?(?:bin|trash|list|folder)|move to (?:the )?(?:bin|trash)|leave (?:the )?(?:group|team|workspace|organi[sz]ation)|(?:close|cancel|end) (?:my |your |the |this )?(?:account|membership|subscription|plan|contract|profile|shop|store)",
    publish: "publish…|(?<=^|·\\s?)post|tweet|go live|make public|broadcast",
  },
  {
    pay: "(?:jetzt |kostenpflichtig |zahlungspflichtig )?(?:be)?zahlen|kostenpflichtig…|zahlungspflichtig…|(?:jetzt )kaufen|überweis…|(?:rück)?erstatten|(?:guthaben|konto) aufladen|spenden|bieten|gebot abgeben",
    buy: "akzeptieren|annehmen|beauftragen|auftrag (?:erteilen|vergeben)|nachbestellen|(?:anzeige|kampagne|werbung) (?:aufgeben|schalten|starten)|(?<!frist )verlängern|kaufen|bestell…|buchen|reservieren|mieten|abonnieren|verkaufen",
    agree: "abschicken|anmelden|übermitteln|abschließen|abschliessen|absenden|akzeptieren|bestätigen|freigeben|ja|zustimmen|einverstanden|senden",
    deal: "bestellung|buchung|reservierung|einkauf|kauf",
    remove: "(?:endgültig )?lösche?n?|löscht|stornier(?:en|e)|vernichten|deaktivieren?|kündigen?|(?:konto|vertrag|abo) (?:\\p{L}+ )?(?:schließen|schliessen|auflösen|beenden)",
    publish: "veröffentlich…|posten",
  },
  {
    pay: "payer|régler|acheter maintenant|faire un don|rembourser|virer|enchérir|effectuer (?:le|un) (?:paiement|virement)",
    buy: "accepter|renouveler|prolonger|recharger(?! la page)|acheter|commander|réserver|louer|s'abonner|souscrire|vendre",
    agree: "accepter|approuver|confirmer|d'accord|finaliser|oui|terminer|valider|soumettre|envoyer|s'inscrire|passer (?:la |ma |votre )?commande",
    deal: "commande|réservation|achat",
    remove: "supprime[rsz]?|efface[rsz]?|désactive[rz]?|résilie[rz]?|(?:fermer|clôturer) (?:le |mon |votre )?compte",
    publish: "publie[rz]?|poste[rz]|mettre en ligne",
  },
  {
    pay: "pagar|comprar ahora|donar|reembolsar|transferir|pujar|realizar (?:el )?(?:pago|pedido)",
    buy: "aceptar|contratar|renovar|recargar(?! la página)|comprar|pedir|reservar|alquilar|suscribir(?:se|me)?|vender",
    agree: "aceptar|aprobar|confirmar|finalizar|sí|terminar|autorizar|enviar|inscribir(?:se|me)",
    deal: "pedido|reserva|compra",
    remove: "elimin(?:ar|a|e)|borr(?:ar|a|e)|suprim(?:ir|e|a)|desactivar?|d(?:ar|a|é)(?:se|me|te)? de baja|(?:cerrar|cancelar) (?:la |mi |tu |su )?(?:cuenta|suscripción)",
    publish: "publi(?:car|ca|que)",
  },
  {
    pay: "(?<!como )paga(?:re)?|acquista ora|compra ora|dona|bonifico|rimborsa(?:re)?|fai un'offerta",
    buy: "accetta(?:re)?|rinnova(?:re)?|ricarica(?:re)?(?! la pagina)|acquista(?:re)?|compra(?:re)?|ordina(?:re)?|prenota(?:re)?|noleggia(?:re)?|abbonati|vendi",
    agree: "accetta(?:re)?|approva(?:re)?|completa(?:re)?|conferma(?:re)?|sì|concludi|iscriviti|invia(?:re)?|effettua(?:re)? (?:l'|il tuo )?ordine",
    deal: "ordine|prenotazione|acquisto",
    remove: "elimina(?:re)?|cancella(?:re)?|disattiva(?:re)?|(?:chiudi|chiudere) (?:l'|il )?account|disdici",
    publish: "pubblica(?:re)?",
  },
  {
    pay: "pagar|comprar agora|doar|reembolsar|transferir|dar lance|fazer (?:o )?(?:pagamento|pedido)",
    buy: "aceitar|contratar|renovar|recarregar(?! a página)|comprar|encomendar|reservar|alugar|assinar|vender",
    agree: "aceitar|aprovar|concluir|confirmar|finalizar|sim|enviar",
    deal: "pedido|encomenda|reserva|compra",
    remove: "excluir|exclua|exclui|apagar?|apague|eliminar|desativar|(?:encerrar|fechar|cancelar) (?:a |minha )?(?:conta|assinatura)",
    publish: "publicar|postar|poste",
  },
  {
    pay: "(?:nu )?betalen|nu kopen|doneren|overmaken|terugbetalen|bieden|bod plaatsen",
    buy: "accepteren|verlengen|opwaarderen|kopen|bestellen|boeken|reserveren|huren|abonneren|verkopen",
    agree: "akkoord|accepteren|afronden|bevestigen|goedkeuren|ja|voltooien|verzenden|versturen|plaatsen|aanmelden|inschrijven",
    deal: "bestelling|boeking|reservering|aankoop",
    remove: "verwijder…|wis(?:sen)?|deactiveren|opzeggen|account (?:sluiten|opheffen)",
    publish: "publiceren|plaatsen",
  },
  {
    pay: "zwróć|zwrot|zapłać|płacę|kup teraz|przelej|wpłać|licytuj",
    buy: "kup|zamów|zarezerwuj|wynajmij|subskrybuj|sprzedaj",
    agree: "akceptuj…|potwierdź|potwierdzam|tak|zakończ|zatwierdź|złóż|wyślij",
    deal: "zamówienie|rezerwację|zakup",
    remove: "usuń|skasuj|dezaktywuj|zamknij konto|anuluj subskrypcję",
    publish: "opublikuj|publikuj",
  },
  {
    pay: "betala|betal|maksa|köp nu|køb nu|kjøp nå|osta nyt|donera|doner|lahjoita|återbetala|tilbagebetal|refunder|hyvitä|överför|overfør|lägg bud|afgiv bud|gi bud",
    buy: "köp|køb|kjøp|osta|beställ|bestil…|tilaa|boka|book|varaa|hyr|lej|lei|vuokraa|sälj|sælg|selg|myy",
    agree: "bekräfta|bekræft|bekreft|vahvista|godkänn|godkend|godkjenn|hyväksy|slutför|fuldfør|fullfør|ja|kyllä|skicka|send|lähetä",
    deal: "beställning(?:en)?|bestilling(?:en)?|ordren?|bokning(?:en)?|booking(?:en)?|köpet?|købet?|kjøpet?|tilaus|varaus",
    remove: "radera|ta bort|slet|slett|fjern|poista|avsluta konto|luk konto|avslutt konto|sulje tili",
    publish: "publicera|offentliggør|udgiv|publiser|julkaise",
  },
  {
    pay: "plati|plaćanje|samaksāt|apmokėti|zaplatit|fizet…|plătește|plăteşte|koupit teď|öde|ödeme yap|hemen al|şimdi al|bağış yap|iade et|vrátit peníze|visszatérít…|utalás|rambursează|virează",
    buy: "koupit|objednat|rezervovat|megveszem|megrendel…|foglal…|cumpără|comandă|rezervă|satın al|sipariş ver|rezervasyon yap",
    agree: "potvrdit|dokončit|ano|megerősít…|igen|confirmă|da|onayla|tamamla|evet|gönder",
    deal: "objednávku|rezervaci|rendelést?|foglalást?|comanda|rezervarea|siparişi|rezervasyonu",
    remove: "kustuta|obriši|izbriši|izdzēst|ištrinti|изтрий|smazat|odstranit|törlés|törlöm|șterge|şterge|sil|hesabı kapat",
    publish: "zveřejnit|publikovat|közzétesz…|publică|yayınla",
  },
  {
    pay: "оплат…|заплатить|купить сейчас|перевести|пожертвовать|сплатити|сделать ставку|πληρω…|πλήρω…|επιστροφή χρημάτων|μεταφορά χρημάτων|вернуть деньги|возместить|повернути кошти|переказати",
    buy: "купить|заказать|забронировать|арендовать|подписаться|продать|купити|замовити|αγορ…|παραγγελ…|κράτηση",
    agree: "подтвердить|завершить|да|принять|підтвердити|так|επιβεβαίωση|ναι|отправить",
    deal: "заказ|бронирование|покупку|замовлення|παραγγελίας|κράτησης",
    remove: "удалить|удалите?|стереть|сотри|закрыть счёт|закрыть аккаунт|видалити|διαγραφή",
    publish: "опубликовать|опублікувати|δημοσίευση",
  },
];

/** Written without blanks or in other scripts: there, a word is found wherever it stands. */
const unspaced: DecisiveWords = {
  pay: "支払|購入を確定|注文を確定|今すぐ買|寄付|入札|送金|振込|支付|付款|立即购买|立即購買|捐|转账|轉帳|출价|결제|송금|기부|바로구매|ادفع|ادفعي|الدفع|تحويل|حوالة|שלם|לתשלום|भुगतान|ชำระเงิน|thanh toán|bayar",
  buy: "購入|注文|予約|申し込|购买|購買|下单|下單|预订|預訂|구매|주문|예약|اشتر|شراء|اطلب|احجز|קנה|הזמן|खरीद|ऑर्डर|ซื้อ|สั่งซื้อ|จอง|mua|đặt hàng|đặt chỗ|beli|pesan",
  agree: "確定|確認|同意|承認|完了|はい|确认|确定|提交|是的|확인|동의|완료|تأكيد|نعم|אישור|כן|पुष्टि|हाँ|ยืนยัน|ตกลง|xác nhận|konfirmasi",
  deal: "注文|予約|購入|订单|訂單|预订|預訂|주문|예약|الطلب|الحجز|הזמנה|ऑर्डर|बुकिंग|คำสั่งซื้อ|การจอง|đơn hàng|pesanan",
  remove: "削除|消去|退会|解約|删除|刪除|注销|註銷|삭제|탈퇴|해지|حذف|إغلاق الحساب|מחק|हटाएं|हटाएँ|ลบ|xóa|hapus",
  publish: "公開|投稿|发布|發佈|發布|게시|نشر|פרסם|प्रकाशित|เผยแพร่|đăng bài|terbitkan",
};

/** All words for one kind of act, as one pattern. */
function patternOf(kind: keyof DecisiveWords): RegExp {
  // The shorthand is expanded after joining, so it works the same in every entry, inside
  // lookarounds too. "s'abonner" becomes "s['’]?abonner" and accepts a straight, a curly or no
  // apostrophe. "buy now" becomes "buy\s+now" and also matches across a line break or a no-break
  // space. "publish…" becomes "publish\p{L}*" and covers "publishing". Since each blank turns into
  // "\s+", a blank can't be written in a list merely for layout. None of the inserted pieces
  // contains a character that a later replacement looks for, so they don't spoil each other.
  const words = languages.map((language) => language[kind]).join("|").replaceAll("…", "\\p{L}*").replaceAll("'", "['’]?").replaceAll(" ", "\\s+");
  // The lookarounds stand in for "\b", which knows only ASCII letters, digits and the underscore
  // and so finds no word edge before "öde" or "оплатить". With them "pay" matches in "pay now",
  // but not in "payment" or "display". The unspaced words stay outside this group because their
  // neighbours are often letters: "注文を確定" must be found in "注文を確定する". They pass through `asRead`,
  // as the button text does in `canCostMoney`, so that both sides are spelled alike. They get none
  // of the shorthand above. Without the "u" flag, "\p{L}" would not mean a letter.
  return new RegExp(`(?<![\\p{L}\\p{N}])(?:${words})(?![\\p{L}\\p{N}])|${asRead(unspaced[kind])}`, "u");
}

/** Over text in lower case. */
export const decisivePatterns: Readonly<Record<keyof DecisiveWords, RegExp>> = {
  pay: patternOf("pay"), buy: patternOf("buy"), agree: patternOf("agree"), deal: patternOf("deal"), remove: patternOf("remove"), publish: patternOf("publish"),
};

/** They lead to the next page of an order, but agree to what a dialog says. */
export const onward = new RegExp(
  "(?<![\\p{L}\\p{N}])(?:continue|done|go ahead|proceed|fertig|fortfahren|weiter|continuer|continuar|continua(?:re)?|procedi|doorgaan|kontynuuj|fortsätt|"
    + "fortsæt|fortsett|jatka|pokračovat|tovább|continuă|devam et|продолжить|продовжити|συνέχεια)(?![\\p{L}\\p{N}])"
    + "|次へ|继续|繼續|계속|متابعة|המשך|जारी|tiếp tục|lanjut",
  "u",
);

/** How owners say it, where buttons mean less: they ask only for what they name as well. */
export const removalRequest = new RegExp(
  "(?<![\\p{L}\\p{N}])(?:remove|get rid of|throw out|entfern(?:e|en|t)|quita|enlève|enlevez|retire[rz]?|rimuovi|togli|remova|tira|ta bort|usuń|убери|(?:he)?raus(?:nehmen|werfen)|wegnehmen|saca"
    + "|(?:take|throw) [^.!?]{1,80} (?:away|out of|off (?:the|my|our) (?:\\p{L}+ )?(?:list|roster|team))|(?:move|put) [^.!?]{1,80} (?:in|into|to) the (?:bin|trash)|(?:nimm|wirf) [^.!?]{1,80} (?:weg|raus|heraus|aus))(?![\\p{L}\\p{N}])",
  "u",
);

/** Whether something is to be taken away, as buttons or owners say it. Over text in lower case. */
export function asksForRemoval(words: string): boolean {
  // Either list is enough. "take ana off the list" is no button wording, but `removalRequest`
  // finds it: "take", up to 80 characters, then "off the list". That gap can't cross ".", "!" or
  // "?", so "take a look. he is away" gives false. Blanks in `removalRequest` are single plain
  // spaces, not "\s+" as in `patternOf`, so "get rid of" must arrive with its spacing already
  // evened out. Words of `undoing` aren't asked for here: "undo the change" gives false. Only the
  // wording counts, not a negation, so "don't delete it" gives true as well.
  return decisivePatterns.remove.test(words) || removalRequest.test(words);
}

/** How they say that something is to be as it was. */
export const undoing =
  /(?<!\p{L})(?:undo|revert|discard|restore|(?:roll|put|change) (?:\p{L}+ ){0,3}back|rückgängig|verwirf|zurücksetzen|deshaz|descarta|revierte|annule[rz]?|annulla|desfa(?:z|ça)|ongedaan|cofnij|отмени)(?!\p{L})/u;

/** Of single words: to send, as owners and buttons say it. */
export const sending =
  /^(?:send\p{L}*|sent|(?:ab|über|ver)send\p{L}*|(?:ab|ver)?schick\p{L}*|env[ií]\p{L}*|envoi\p{L}*|envoy\p{L}*|invi[aoi](?!t)\p{L}*|mand[aoi]\p{L}*|(?:ver)?stu+r\p{L}*|verzend\p{L}*|wyślij|skicka\p{L}*|отправ\p{L}*)$/u;

/** To let others have or see what is there. Over text in lower case. */
export const sharing = new RegExp(
  "(?<!\\p{L})(?:forward|share|invite|attach|import|sync|weiterleit\\p{L}*|leite?(?= [^.!?]{1,80} weiter)|teilen?|einlad\\p{L}*|lade?(?= [^.!?]{1,80} ein(?!\\p{L}))|anhäng\\p{L}*|häng\\p{L}*|importier\\p{L}*|"
    + "transfér\\p{L}*|partage[rz]?|invite[rz]|joindre|joins|reenv\\p{L}*|comparte|compartir|invita\\p{L}*|adjunta\\p{L}*|inoltra\\p{L}*|condivid\\p{L}*|allega\\p{L}*|"
    + "encaminh\\p{L}*|compartilh\\p{L}*|convid\\p{L}*|anex\\p{L}*|doorsturen|delen|uitnodigen|udostępnij|zaproś|dela|paylaş|поделиться|переслать|пригласить)(?!\\p{L})",
  "u",
);
