/** Codes that name a thing to everybody who deals with it, and let nobody in: "discount code", "Buchungscode", "VS Code". */
const things = [
  // Shops
  "affiliate|article|artikel|brand|campaign|catalogue?|client|colou?r|coupon|customer|discount|farb|gift|gutschein|invoice|item|kortings|kunden|loyalty|model|offer|order|part|partner|produc?k?t|promo(?:tion(?:al|s)?)?|purchase|quote"
    + "|rabatt|rechnungs|referral|retail|sales?|savings?|serial|size|sku|style|supplier|vendor|voucher|aktions|angebots|bestell(?:ungs)?",
  // What is on its way
  "airline|airport|booking|buchungs|cargo|carrier|container|flight|flug|itinerary|parcel|package|paket|reservation|reservierungs|seat|sendungs|shipment|shipping|station|tracking|train|travel|trip|versand",
  // Offices
  "(?:account|bank)(?!['’])|branch|budget|case|category|claim|cost|course|currency|customs|department|diagnosis|expense|fault|file|fund|grant|hs|icd|industry|job|language|ledger|länder|naics|payroll|project|reference|referenz|routing|sort|subject|swift"
    + "|task|tariff|tax|vat|währungs",
  "area|city|country|dial(?:l?ing)?|district|post(?:al)?|region|state|zip",
  // Programs and machines
  "bar|byte|claude|engine|error|exit|fehler|hex|html|http|machine|qr|quell|reason|response|return|source|status|strich|studio|trouble|vs",
].join("|");
const code = "c[oó]d(?:es?|ice|igos?)(?!\\p{L})";
/** "The code", but not "the door code". */
const plainCode = `(?:(?<=^|[^\\p{L}\\s-]\\s?)|(?<!\\p{L})(?:an?|and|confirmation|das|dein|dem|den|der|el|enter|ihr|la|le|il|mein|mit|my|new|o|or|our|su|that|the|their|this|tu|un|use|votre|with|your)\\s+)${code}`;
const owners =
  "(?:article|artikel|bestellung|booking|buchung|colis|commande|coupon|customer|desconto|descuento|discount|erreur|error|factura|facture|flight|flug|gutschein|invoice|label|order|parcel|package|paket|pedido|product|produit|producto|produkt"
    + "|promo\\p{L}*|rabatt|rastreio|réduction|rechnung|remise|reserva|reservation|réservation|reservierung|sconto|seguimiento|sendung|shipment|suivi|trip|voucher)s?(?!\\p{L})";

const names = [
  `(?<!\\p{L})(?:(?:${things})(?:['’]s)?[ -]?|de|en|geo|op|uni|x)${code}`,
  `${code}\\s+(?:barres|client|couleur|pays|post(?:ale?|e)|produit|promo\\p{L}*|sconto)(?!\\p{L})`,
  // "the code for your booking is", "your booking (code 4711)", "it ended with code 1"
  `${plainCode}\\s+(?:de[rs]?|del|for|für|of|para|pour|von|zum?)\\s+(?:\\p{L}+\\s+){0,2}?${owners}(?=\\s*(?:$|[^\\p{L}\\s]|\\s(?:are|é|est?|is|ist|lautet|was)\\s))`,
  `(?<!\\p{L})${owners}(?:\\s?[(,]\\s?|\\s(?:has|with)\\s(?:the\\s)?|\\s(?:\\p{L}+\\s){1,2}under\\s(?:the\\s)?)${code}`,
  `(?<!\\p{L})(?:crash|end|exit|fail|finish|quit|return|stopp|terminat)(?:e?d|s)?\\s(?:\\p{L}+\\s)?with\\s(?:the\\s)?${code}`,
].map((name) => new RegExp(name, "giu"));
const plain = new RegExp(plainCode, "giu");
/** "10 % off with code 4711" */
const saves = /\d\s?(?:%|percent|prozent)|(?<!\p{L})(?:at (?:the )?checkout|coupons?|descuento|discounts?|gutschein|promo(?:tion)?|rabatt|réduction|vouchers?|saves? (?:you )?[\d$€£])(?!\p{L})/iu;
/** A shop, too, sends codes to find out who pays. */
const letsIn = /(?<!\p{L})(?:confirm|identity|log|pass|pin|secur|sign|sms|verif|bestätig)|\d-?(?:digit|stellig)|(?<!\p{L})(?:e-?mailed|enviad|envoyé|gesendet|geschickt|sent|texted)[^.!?]{0,30}code|code[^.!?]{0,30}(?:e-?mailed|enviad|envoyé|gesendet|geschickt|sent|texted)/iu;

/** Takes the names of such codes out of a text, and leaves all numbers where they stand. */
export function withoutPublicCodes(text: string): string {
  const rest = names.reduce((covered, name) => covered.replace(name, cover), text);
  return rest.replace(/.+/g, (line) => (saves.test(line) && !letsIn.test(line) ? line.replace(plain, cover) : line));
}

function cover(name: string): string {
  return name.replace(/\p{L}/gu, "·");
}
