import type { Reach } from "../tools/tool-facts.ts";

interface ReachRule {
  /** Closed to bots that the owner hasn't let out of their sandbox. */
  isPrivileged: boolean;
  /**
   * How an owner asks for it: a verb with its object. It never counts alone, but only for a step that is about something he has
   * named as well. Where nothing stands here, he is asked once anything was read from outside.
   */
  requests?: readonly RegExp[];
  /** "Look up this error and fix it": where the owner speaks of such a thing, these ask for it too. */
  isAbout?: RegExp;
  requestsAboutIt?: readonly RegExp[];
}

/** "Write to Ana about the code" asks for no code. */
const elsewhere = "about|at|by|for|from|in|into|on|to|with|an|aus|für|im|mit|über|von|zu|con|en|para|sobre|avec|dans|pour|sur|per|su|com|em|aan|naar|voor|van";
const between = `(?: +(?!(?:${elsewhere})(?![\\p{L}\\p{N}_]))[\\p{L}\\p{N}_'’#/.\`-]+){0,5}?`;

/** Orders as owners give them, in several languages. */
export const make = "create|make|set up|build|start|write|develop|program|mache?|erstelle?|baue?|schreibe?|programmiere?|lege?|crea|haz(?:me)?|escribe|programa|"
  + "crée[rz]?|fais|faites|écris|fai|scrivi|crie|faça|escreva|maak|bouw|schrijf|zrób|stwórz|utwórz|napisz|создай|сделай|напиши";
const run = "run|execute|start|restart|stop|launch|try|install|build|test|compile|check|fix|führe?|starte?|stoppe?|lass|installiere?|baue?|teste?|prüfe?|repariere?|"
  + "ejecuta|lanza|instala|prueba|compila|comprueba|arregla|exécute[rz]?|lance[rz]?|installe[rz]?|teste[rz]?|répare[rz]?|esegui|avvia|installa|prova|ripara|"
  + "execute|rode|instale|conserte|draai|installeer|repareer|uruchom|zainstaluj|napraw|запусти|установи|проверь|исправь";
export const change = "fix|mend|repair|correct|debug|update|change|extend|improve|refactor|rewrite|adapt|implement|add|repariere?|korrigiere?|ändere?|ergänze?|erweitere?|verbessere?|"
  + "arregla|corrige|cambia|mejora|répare[rz]?|corrige[rz]?|modifie[rz]?|améliore[rz]?|ripara|correggi|migliora|corrija|conserte|conserta|melhore|herstel|verbeter|napraw|popraw|исправь|измени";
/** Promo codes and test orders are none. */
const code = "(?<!(?:access|area|country|coupon|discount|door|pin|post|postal|promo|qr|security|tax|voucher|zip) )code|tests|function|component|module|bug|script|funktion|código|función|fonction|codice|funzione|função|functie|kod|код";
const project = "project|projekt|proyecto|projet|progetto|projeto|проект";

function request(verbs: string, objects: string): RegExp {
  return new RegExp(`^(?:${verbs})${between} +\`?(?:${objects})s?(?![\\p{L}\\p{N}_])`, "u");
}

const clone = "clone[rz]?|klone?|kloniere?|clona|kloon|sklonuj|клонируй|склонируй";
/** To bring a repository here asks for no more: what it holds is somebody else's. The last stands beside an address alone. */
export const cloning: readonly RegExp[] = [
  request(clone, `${project}|${code}|repo|repository|repositorio|dépôt|repositório|repozytorium|репозиторий`),
  new RegExp(`^(?:${clone})(?: git@)?$`, "u"),
];

/** Tools reach further than a page; here stands what each reach takes. */
export const reachRules: Readonly<Record<Reach, ReachRule>> = {
  computer: {
    requests: [
      request(run, "[\\p{L}\\p{N}]{2,}"),
      request("make sure|see(?: to it)? that", "[\\p{L}\\p{N}]{2,}"),
    ],
    isPrivileged: true,
  },
  code: {
    requests: [
      request(make, `${project}|${code}|repo|repository|app|program|tool|game|website`),
      request(change, `${project}|${code}|repo|repository|app`),
      request(`make|${change}`, "[\\w.]+\\(\\)"),
      request(change, "error|exception|crash|failure|fehler|erreur|errore|erro|fout|błąd|ошибк[ауи]"),
      new RegExp(`(?<!\\p{L})(?:new|neue[mns]?|nuevo|nouveau|nuovo|novo|nieuw|nowy|новый) (?:[\\p{L}\\p{N}.-]+ ){0,2}(?:${project})(?!\\p{L})`, "u"),
    ],
    isAbout: /(?<!\p{L})(?:errors?|exceptions?|bugs?|crash(?:es)?|fail\p{L}*|falh\p{L}*|test\p{L}{0,2}|pruebas?|scripts?|build|fehler\p{L}*|absturz|erreurs?|errore|erro|fout|błąd|ошибк\p{L}*)(?!\p{L})/iu,
    requestsAboutIt: [new RegExp(`^(?:${change})(?:$| (?:it|this|that|them|es|das|ihn|sie|lo|la|le|ça|het|to|это|его)(?!\\p{L}))`, "u")],
    isPrivileged: true,
  },
  vault: {
    requests: [
      /^(?:log|sign)(?: (?:me|us))? ?in(?!\w)/,
      request("save|store|use|enter|fill in|type|get|copy|add|update|change|rotate", "passwords?|credential|login|(?:api )?key|secret|token"),
    ],
    isPrivileged: true,
  },
  money: { isPrivileged: true },
  services: { isPrivileged: false },
  devices: { isPrivileged: true },
  camera: { isPrivileged: false },
  bots: {
    requests: [request(`${make}|teach|train|tell|update|upgrade|improve`, "bot|assistant|assistent|asistente|assistente|бот")],
    isPrivileged: false,
  },
  voices: {
    requests: [request(`${make}|${change}|give|choose|set|turn|gib|dale|donne[rz]?|dai`, "voice|accent|stimme|akzent|voz|acento|voix|voce|accento")],
    isPrivileged: false,
  },
  records: { isPrivileged: false },
  notes: {
    requests: [
      /^(?:remember|memori[sz]e|clip|note|write down|jot down|keep in mind|put down)(?!\w)/,
      /^learn (?:this|that|the|how)(?!\w)/,
      /^(?:merke?|notiere?|recuerda|anota|apunta|retiens|note[rz]|ricorda|annota|lembre|anote|onthoud|noteer|anteckna|notera|noter|husk|muista|zapamiętaj|zapisz|запомни|запиши)(?!\p{L})/u,
      /(?:^|(?<!\p{L})(?:a|dan|és|i|ja|och|og|și|та|і|και|và) )(?:ten en cuenta|acuérdate|lembra|lembre-se|ricordati|guarda .{1,60} na memória|garde[rz]? en (?:tête|mémoire)|tieni a mente|behalte?|kom ihåg|laita muistiin|pidä mielessä|pamatuj|zapamatuj|poznamenej|jegyezd meg|emlékezz|ține minte|reține|notează|запам['’]?ятай|θυμήσου|σημείωσε|ingat(?:lah)?|catat(?:lah)?|ghi nhớ|hãy nhớ|nhớ|تذكر|احفظ|זכור|תזכור)(?!\p{L})/u,
      // Here, the verb comes last.
      /(?<!\p{L})(?:hatırla|unutma|(?:aklın(?:da|ızda)) tut|not (?:al|et)|kaydet|याद रख(?:ो|ना)?|नोट कर(?:ो|ना)?|yaad rakh(?:o|na)?|merken|notieren)(?:[ıiuü]n(?:[ıiuü]z)?)?(?: (?:lütfen|bitte))?\P{L}*$/u,
      /覚えて|メモして|기억해|메모해|적어 ?둬|记住|記住|记下|記下/u,
      request("save|keep|store|write|make|take|add|leave|update|put", "notes?|memory|fact|summary|reminder"),
      /^(?:put|save|keep|write|add) .{1,80}(?:in|into|to) (?:my |your |the )?(?:notes|memory)(?!\w)/,
    ],
    isPrivileged: false,
  },
  plans: {
    requests: [
      /^(?:plane?|planifica|planifie[rz]?|pianifica|planeje)(?!\p{L})/u,
      request(`${make}|${change}|draft|draw up|work out|save|keep|merge|give|(?:i |we )?(?:need|want)|i['’]d like|(?:ich |wir )?(?:brauchen?|möchten?)|gib|entw[ie]rf|necesito|dame`, "[\\p{L}-]*plan|blueprint|roadmap|checkliste?|piano|plano"),
      /^(?:go on|carry on|continue|proceed|work)(?: on| with) (?:\p{L}+ )?plan(?!\p{L})/u,
    ],
    isPrivileged: false,
  },
};
