/** What people and pages call their secrets, in many languages. Parts of patterns with the flags "iu". */
export const secretNames = {
  password: "pass(?:words?|code|phrase|wort|wd|(?=\\s*[:=]))|pass?[wor]{2,4}d|pwd|psw|mdp|kennwort|contrase[ñn]a|(?<=\\bmi )clave|mot de passe|senha|(?<![a-z])pw(?![a-z])|wachtwoord|парол[ья]"
    + "|has[łl](?:o|em)|[şs]ifre(?:m|miz|si)?(?!\\p{L})|lösenord|adgangskode|heslo|salasana|jelsz[óo]|密[码碼]|パスワード|비밀번호",
  /** Good once, or for one card. */
  code: "one ?time|otp|totp|2fa|mfa|pin|cvv|cvc|csc|(?:verification|security|auth|authentication|login|sms) ?code|geheimzahl|tan|"
    + "(?:sicherheits|bestätigungs|verifizierungs|einmal|zugangs|anmelde) ?code|(?:karten)?prüf(?:ziffer|nummer)|code de (?:vérification|sécurité)|"
    + "código de (?:verifica(?:ción|ção)|seguridad|segurança|acceso)|codice di (?:verifica|sicurezza)|(?:verificatie|beveiligings)code",
  /** For programs. */
  key: "secret|token|(?:api|access|private) ?key",
};

/** For the keys of services that have no variable of their own. */
export const anyVariable = "API_SECRET_KEY";

const { password, code, key } = secretNames;
/** Programs join such names to others: "newpassword". */
const nameOfPassword = new RegExp(`passw|pass(?:code|phrase)|pwd|cv[cv]|nonce|(?:otp|pass|pin)(?: ?code)?(?!\\p{L})|(?<![\\p{L}\\p{N}])(?:${password}|${code})(?![\\p{L}\\p{N}])`, "iu");
/** With what keeps somebody signed in: "PHPSESSID". */
const nameOfKey = new RegExp(`csrf|(?:auth|jwt|sid|${key})(?: ?code)?(?!\\p{L})`, "iu");

/** What a field of a request holds, by its name: a password or the like, which may be any word or number ("card[cvv]", "senha"), or a key, made by chance. */
export function secretNamedBy(name: string): "password" | "key" | null {
  const words = name.replace(/([a-z])([A-Z])/g, "$1 $2").replace(/[^\p{L}\p{N}]+/gu, " ");
  return nameOfPassword.test(words) ? "password" : nameOfKey.test(words) ? "key" : null;
}
