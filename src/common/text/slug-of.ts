/** For ids: lower case, with `joint` for all but a to z and digits. Names in another script all get the same. */
export function slugOf(text: string, joint = "_"): string {
  return text.toLowerCase().replace(/[^a-z\d]+/g, joint);
}
