/** Text from an office program brings a picture of itself along, and a file from some systems its name. */
export function isTextPasted({ files, types }: Pick<DataTransfer, "files" | "types">): boolean {
  return types.includes("text/plain") && (files.length === 0 || types.includes("text/html"));
}
