import { bareOrder } from "#common/guards/owner/plain-words.ts";

interface ClosedWords {
  /** All work is to end. */
  stop: string;
  /** What he sees at work in the same chat is to end. Beside something that waits for him, "one moment" says that he is still at it. */
  hold: string;
  /** What may stand beside them. */
  beside: string;
}

/**
 * What holds without a model, as whole messages. A new language is a new row. Accents may be missing. "No" and "don't" stand in none: they
 * answer questions as well.
 */
const closedWords: Record<string, ClosedWords> = {
  en: {
    stop: "stop|halt",
    hold: "wait|hold (?:on|it|up)|hang on|(?:one|just a) (?:moment|minute|second|sec)|pause(?: it)?|freeze|(?:that's |that is )?enough|never mind|forget it|leave it|drop it",
    beside: "no|oh|just|(?:for )?(?:a|one) (?:moment|minute|second|sec)",
  },
  de: {
    stop: "stopp?|halt|anhalten|aufhören|hör(?: bitte)? auf(?: damit)?|hör damit auf|hören sie auf|abbrechen|abbruch|brich(?: das| es)? ab|brechen sie ab|schluss(?: damit)?",
    hold: "warten?|wart|warten sie|(?:einen )?moment|(?:eine )?sekunde|genug|(?:das |es )?reicht|lass (?:das|es)(?: sein)?|lass gut sein|vergiss es",
    beside: "nein|jetzt|sofort|mal|kurz|bitte|oh|(?:einen )?moment",
  },
  fr: {
    stop: "arrête[srz]?(?: tout| ça| cela)?|arrête-toi|arrêtez-vous|stop(?: tout)?|stoppez?",
    hold: "attend(?:s|ez)(?: un peu)?|(?:un|deux|une|juste une|juste un) (?:instant|moment|minute|secondes?)|minute|ça suffit|assez|annulez?(?: ça| tout)?|laissez? tomber|oublie(?: ça)?",
    beside: "non|maintenant|tout de suite|stp|svp|s'il (?:te|vous) plaît|un instant|une (?:minute|seconde)",
  },
  es: {
    stop: "para|pare|paren|para todo|páralo|detente|detenlo|deténgase|alto|stop|no sigas",
    hold: "espera|espere|espérate|(?:un )?momento|un (?:segundo|minuto)|basta|suficiente|cancel[ae]|cancela todo|cancélalo|déjalo|olvídalo",
    beside: "no|ya|ahora(?: mismo)?|por favor|un (?:momento|segundo|minuto)",
  },
  it: {
    stop: "ferma(?:ti|tevi|lo)?|fermo|si fermi|ferma tutto|stop|alt|smetti(?:la)?|la smetta|interrompi(?: tutto)?",
    hold: "aspett[ai]|un (?:attimo|momento|secondo|minuto)|basta(?: così)?|annulla(?: tutto)?|lascia (?:stare|perdere)",
    beside: "no|ora|adesso|subito|per (?:favore|piacere)|un (?:attimo|momento|secondo|minuto)",
  },
  pt: {
    stop: "par[ae]|parem|par[ae] (?:tudo|com isso)|stop|interromp[ae]",
    hold: "esper[ae](?: aí)?|peraí|aguard[ae]|(?:só )?(?:um )?(?:momento|minuto|segundo|instante)|chega|basta|cancel[ae](?: isso| tudo)?|deixa (?:pra lá|estar)|esquece",
    beside: "não|já|agora|imediatamente|por favor|(?:um )?(?:pouco|momento|minuto|segundo|instante)",
  },
  nl: {
    stop: "stop(?:pen)?|stop (?:maar|ermee|daarmee)|houd? op|houd? (?:er|daar)mee op|ophouden|halt",
    hold: "wacht(?:en)?|(?:even|effe) wachten|(?:een )?moment(?:je)?|(?:een )?ogenblik(?:je)?|genoeg|annule(?:er|ren)|laat (?:maar|zitten)|vergeet het",
    beside: "nee|nu|even|eens|meteen|onmiddellijk|aub|alsjeblieft|alstublieft",
  },
  pl: {
    stop: "stop|stój|przestań(?:cie)?|zatrzymaj(?: się| to| wszystko)?|przerwij(?: to)?",
    hold: "(?:po|za)?czekaj|chwila|chwilę|chwileczkę|moment|momencik|sekundę|dość|dosyć|wystarczy|anuluj(?: to| wszystko)?|zostaw to|daj spokój",
    beside: "nie|teraz|już|natychmiast|od razu|proszę|chwilę|chwileczkę|moment",
  },
  uk: {
    stop: "стоп|стій(?:те)?|зупини(?:сь|ся)?|зупиніть(?:ся)?|зупини (?:все|це)|припини(?: це)?|припиніть|перестань(?:те)?",
    hold: "(?:за|по)?чекай(?:те)?|(?:одну )?(?:хвилинку|хвилиночку|секунду|секундочку)|момент|досить|годі|скасуй(?:те)?(?: це| все)?|облиш|забудь",
    beside: "ні|зараз|негайно|вже|все|будь ласка|(?:одну )?(?:хвилинку|секунду)",
  },
  ru: {
    stop: "стоп|стой(?:те)?|останови(?:сь|те|тесь)?|останови (?:всё|это)|прекрати(?:те)?(?: это)?|перестань(?:те)?|отбой",
    hold: "подожди(?:те)?|погоди(?:те)?|постой(?:те)?|(?:одну )?(?:минуту|минутку|минуточку|секунду|секундочку)|момент|хватит|достаточно|довольно|отмена|отмени(?:те)?(?: это| всё)?|оставь|забудь",
    beside: "нет|сейчас(?: же)?|немедленно|уже|всё|пожалуйста|(?:одну )?(?:минуту|минутку|секунду)",
  },
  tr: {
    stop: "dur(?:un)?|durdur(?:un)?|(?:hepsini|her şeyi) durdur|kes(?: şunu)?",
    hold: "bekle(?:yin)?|bir (?:dakika|saniye)|yeter|iptal(?: et)?|bırak|boş ?ver|vazgeç",
    beside: "hayır|şimdi|hemen|artık|lütfen|bir (?:dakika|saniye)",
  },
  ja: {
    stop: "(?:今すぐ|全部)?(?:止まって|止めて|とまって|とめて|やめて|中止して|停止して)(?:ください|下さい|くれ)?|止まれ|止めろ|やめろ|ストップ|中止|停止",
    hold: "(?:ちょっと)?(?:待って|まって)(?:ください|下さい|くれ)?|待て|もういい|キャンセル(?:して)?|取り消して",
    beside: "いや|ちょっと|今すぐ|お願い(?:します)?",
  },
  zh: {
    stop: "(?:请|快|马上|立刻|全部)?(?:停下?|停下[来來]|停一下|停止|住手)(?:吧|啊)?|别(?:做|弄)了",
    hold: "等等|等一下|等一等|稍等(?:一下)?|慢着|暂停|暫停|[够夠]了|取消(?:吧)?|算了",
    beside: "不|先|快|请|马上",
  },
  ko: {
    stop: "멈춰(?:요|줘|주세요)?|멈추세요|그만(?:해|해요|하세요|둬)?|중지(?:해|해줘)?|정지|스톱|스탑",
    hold: "잠깐(?:만|만요)?|잠시만(?:요)?|기다려(?:요|줘|주세요)?|취소(?:해|해줘)?",
    beside: "아니|지금|당장|제발",
  },
};

const longest = 60;
const gap = "[\\s,.!…，、。！]+";

function withoutAccents(text: string): string {
  return text.toLowerCase().replaceAll("’", "'").normalize("NFD").replace(/\p{M}/gu, "");
}

/** What says one of them, and nothing more than may stand beside it. */
function saysOnly(phrasesOf: (row: ClosedWords) => string): (text: string) => boolean {
  const rows = Object.values(closedWords).map((row) => {
    const phrases = phrasesOf(row);
    return `(?:(?:${row.beside})${gap})*(?:${phrases})(?:${gap}(?:${phrases}|${row.beside}))*`;
  });
  const whole = new RegExp(`^[^\\p{L}]*(?:${withoutAccents(rows.join("|"))})[^\\p{L}\\p{N}?？]*$`, "u");
  return (text) => text.length <= longest && whole.test(withoutAccents(bareOrder(text)));
}

export const saysStop = saysOnly(({ stop }) => stop);
export const saysHold = saysOnly(({ stop, hold }) => `${hold}|${stop}`);

/** "Stop! That is the wrong Ana" */
export function beginsWithStop(text: string): boolean {
  const [first = ""] = text.split(/[,.!;…，。！]|\s[–—-]\s/, 1);
  return saysStop(first);
}
