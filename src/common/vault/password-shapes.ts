/** "when.pigs.fly" begins like a sentence, and "now!or!never", but nobody writes one so. */
const goesOn = "(?:[.:!=~^|]\\w|(?:/\\w+){2})";
/**
 * What stands behind "password" in what somebody says, and is none. "Wrong" looks like "sunflower", and no model may be asked: it would read the
 * password. In files, what a value looks like and where it stands tells enough.
 */
const otherWords = [
  // "My password is still refused", "Password: where do I change it?", "Mein Passwort ist im Tresor"
  new RegExp(
    "^(?:the )?(?:about|all|already|also|always|among|any|as|at|being|both|by|each|for|from|gone|here|how|if|in|into|its?|just|like|min|more|must|never|no|not|now|of|off|old|on|one|only|our|out|same|see|should|since|so|something|somewhere|still|that|there|these|this|to|too|under|usual|very|what|when|where|which|who|why|with|without|yours?"
      + "|(?:de[rms]|die|das )?(?:als|am|an|auch|auf|aus|bei|bereits|für|gleiche|hier|im|immer|kein|mindestens|mit|nach|nicht|noch|nur|schon|sehr|seit|selbe|siehe|von|weg|wie|wo|zu|zum|zur)"
      + "|(?:el |la )?(?:al|aquí|como|con|del?|demasiado|en|misma|muy|para|por|siempre|sin|también|ya)|(?:le )?(?:au|aussi|avec|comme|dans|déjà|ici|même|pas|pour|sans|sous|sur|toujours|très|trop))(?![\\p{L}\\w@#$%&*+-])"
      + `(?!${goesOn})`,
    "iu",
  ),
  // "My password is wrong", but not "my password is correct horse battery"
  new RegExp(
    "^(?:blocked|changed|compromised|correct|empty|expired|forgotten|hidden|important|incorrect|invalid|leaked|locked|lost|missing|new|optional|outdated|required|right|safe|saved|secure|short|stored|strong|unsafe|valid|visible|weak|wrong"
      + "|abgelaufen|falsch|geändert|gesperrt|gespeichert|leer|pflicht|richtig|schwach|sicher|ungültig|unsicher|vergessen|wichtig|importante?|débil|(?:caducad|correct|incorrect|obligatori|segur|vací)[ao]"
      + "|fout|geblokkeerd|gewijzigd|kwijt|ongeldig|onjuist|sterk|veilig|verkeerd|verlopen|zwak"
      + "|expiré|faible|faux|incorrect|obligatoire|oublié|vide)[.!?)]*(?=\\s*(?:$|[,;]|(?:aber|after|again|and|at|because|but|by|can|could|don['’]?t|et|for|if|in|mais|now|on|or|pero|please|pl[sz]|so|though|und|when|y)(?!\\p{L})))",
    "iu",
  ),
  /^["'`]?(?:any|bool|boolean|char|false|nil|none|null|number|str|string|text|true|undefined|varchar)\b["'`]?(?![\w@#$%&*+-]|(?:\.\w+){3})/i,
  // "</label>", "<password>", "****", "[FILTERED]", "{ password: password }"
  /^["'`]?(?:<\/?[a-z][\w-]*>|[*•.]{3}|\{+\w+\}|\[(?:filtered|hidden|redacted)|password\s*[,;)}])/i,
  // "PWD=/home/ann/shop", "pass: 120ms"
  /^(?:(?:~|[a-z]:)?[\\/][\w.-]+[\\/]|[\d.]+(?:ms|s|%)(?!\S))/i,
];
const code = [
  // "req.body.password", "process.env.DB_PASS", "$DB_PASS"
  /^["'`]?(?:\S*[.[(]["'`]?|\$\{?)\w*(?:pass|password|pwd|secret|env|environ)\b/i,
  // "z.string()", "=== confirm", 'name="pw"', "{value}"
  /^(?:[a-z_][\w.]*\(|[=!<>&|]{1,3}["'\w]|[\w-]+=["'{]|\$?\{)/i,
];
const address = /^(?:https?:\/\/\S+|\S+@[\w.-]+\.[a-z]{2,}|(?:localhost|[\w.-]+\.[a-z]{2,})(?:[/:]\S*)?)[.,;:!?)]*$/i;
/** "OAuth2", "2fa", "user_name", "v2.1", "2024-12-24" */
const plainTerm = /^(?:oauth\d|2fa|[a-z]+(?:_[a-z]+)+|v?\d[\d.:/-]*[a-z]?)[.,;:!?)]*$/i;
/** "the password is visible", "with the password manager", "my password to continue" */
const usualCompany = /(?:ed|en|ing|ble|ive|less|ly)$|^(?:above|access|again|authentication|below|blank|button|change|check|column|continue|expire|field|form|from|generator|gone|hash|here|hint|input|instead|instructions|link|login|long|manager|open|page|plain|policy|proceed|prompt|public|recovery|reset|rules?|safe|same|screen|section|secure|short|strength|strong|that|there|twice|unique|unknown|weak|yours?)$/i;

export function isNoPassword(words: string): boolean {
  return otherWords.some((pattern) => pattern.test(words));
}

const verb =
  /(?<!\p{L})(?:are|can|could|did|do|does|had|has|have|is|may|must|should|was|were|will|would|(?:ca|do|did|does|is|wo)n['’]t|darf|hat|ist|kann|muss|müssen|sind|soll|war|wird|debe|está|puede|tiene|doit|est|peut|sont)(?!\p{L})/iu;
const length = /(?<!\p{L})\d+ (?:characters?|chars|days|digits|letters|words|zahlen|zeichen|ziffern|caract[eè]res|días|jours|letras|lettres)(?!\p{L})/iu;

/** Whether words say something about a password: "the field is too small", "12 characters". */
export function isSentence(words: string): boolean {
  return verb.test(words) || length.test(words);
}

export function isCode(words: string): boolean {
  return code.some((pattern) => pattern.test(words));
}

/** No word of a language, and no name of a file, an account or a variable: "crust-4711", "P@ss!word". */
export function isMadeUp(word: string): boolean {
  if (address.test(word) || plainTerm.test(word) || isCode(word)) return false;
  return (/\d/.test(word) && /\p{L}/u.test(word)) || /[#$%&*+=@^_|~]|!\w/.test(word);
}

/** "sunflower", "hello-ana" */
export function isPasswordLikeWord(word: string): boolean {
  return /^\p{L}+(?:-\p{L}{3,})*$/u.test(word) && !usualCompany.test(word);
}
