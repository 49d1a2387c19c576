/** What stands behind "password" in prose, code and logs, and is none. */
const otherWords = [
  // "My password is still refused", "Password: where do I change it?"
  /^(?:already|always|being|just|must|never|not|only|should|still|what|when|where|which)\b(?![\w@#$%&*+-])/i,
  // "My password is wrong", but not "my password is correct horse battery"
  /^(?:correct|empty|expired|forgotten|incorrect|invalid|lost|missing|optional|required|right|saved|stored|valid|wrong)[.!?)]*(?=\s*(?:$|[,;]|(?:after|and|because|but|by|for|if|in|on|or|so|though|when)\b))/i,
  /^["'`]?(?:any|bool|boolean|char|false|nil|none|null|number|str|string|text|true|undefined|varchar)\b["'`]?(?![\w@#$%&*+-])/i,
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
const address = /^(?:https?:\/\/\S+|\S+@[\w.-]+\.[a-z]{2,}|[\w.-]+\.[a-z]{2,}(?:[/:]\S*)?)[.,;:!?)]*$/i;
/** "OAuth2", "2fa", "user_name", "v2.1", "2024-12-24" */
const plainTerm = /^(?:oauth\d|2fa|[a-z]+(?:_[a-z]+)+|v?\d[\d.:/-]*[a-z]?)[.,;:!?)]*$/i;
/** "the password is visible", "with the password manager", "my password to continue" */
const usualCompany = /(?:ed|en|ing|ble|ive|less|ly)$|^(?:above|access|again|authentication|below|blank|change|check|continue|expire|field|form|from|generator|gone|hash|here|hint|input|instead|link|login|long|manager|open|page|plain|policy|proceed|prompt|public|recovery|reset|rules?|safe|same|secure|short|strength|strong|that|there|unique|unknown|weak|yours?)$/i;

export function isNoPassword(words: string): boolean {
  return otherWords.some((pattern) => pattern.test(words));
}

export function isCode(words: string): boolean {
  return code.some((pattern) => pattern.test(words));
}

/** No word of a language, and no name of a file, an account or a variable: "crust-4711", "P@ss!word". */
export function isMadeUp(word: string): boolean {
  if (address.test(word) || plainTerm.test(word) || isCode(word)) return false;
  return (/\d/.test(word) && /\p{L}/u.test(word)) || /[#$%&*+=@^_|~]|!\w/.test(word);
}

/** "sunflower" */
export function isPasswordLikeWord(word: string): boolean {
  return /^\p{L}+$/u.test(word) && !usualCompany.test(word);
}
