const verbs =
  "add|append|change|correct|edit|enter|fix|insert|mend|note|put|raise|lower|remove|rename|replace|rewrite|set|shorten|translate|update|write|ändere?|ergänze?|ersetze?|füge?|korrigiere?|kürze?|notiere?|schreibe?|setze?|trage?|übersetze?|"
  + "actualiza|añade|anota|cambia|corrige|escribe|pon|reemplaza|traduce|ajoute[rz]?|change[rz]?|corrige[rz]?|écri[st]|écrivez|mets|mettez|modifie[rz]?|remplace[rz]?|aggiungi|cambia|correggi|scrivi|traduci";
const text = "(?:readme|changelog|[\\p{L}\\p{N}_/-]+\\.(?:md|markdown|txt|rtf|docx?|odt))(?![\\p{L}\\p{N}/])";
/** "As design.md says" and "listed in todo.md" only point to a text. */
const pointing = "(?:as|by|from|follow(?:ing)?|per|see|with|aus|laut|nach|siehe|wie|según|de|selon|d['’]après|da|come)|(?:described|explained|given|listed|mentioned|named|planned|shown|specified|written) in|(?:as|wie|como|comme|come) in";
const edit = new RegExp(`(?<!\\p{L})(?:${verbs})(?!\\p{L})[^!?;\\n]{1,120}?(?<!(?<!\\p{L})(?:${pointing}) (?:(?:the|my|our|der|die|la|le|el|il) )?)(?<![\\p{L}\\p{N}_/.-])${text}`, "iu");
const program = /(?<!\p{L})(?:apis?|apps?|bugs?|code|components?|features?|functions?|implement\p{L}*|programs?|scripts?|tests?|funktion\p{L}*|programm\p{L}*|código|función|fonctions?|codice|funzion\p{L}*)(?!\p{L})|\.(?:csv|tsv|json|ya?ml|xlsx?|html?|css|[cm]?[jt]sx?|py|sql|sh|rb|go|rs|java|php)(?!\p{L})/iu;

/** "Change the price in price-list.md": whoever wants that has asked for no program, and for no other file. */
export function asksForTextAlone(ownersTask: string): boolean {
  return edit.test(ownersTask) && !program.test(ownersTask);
}
