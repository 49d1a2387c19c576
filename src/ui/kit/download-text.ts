/** Hands the owner a text as a file, the browser's own way. */
export function downloadText(fileName: string, text: string, mediaType = "text/plain"): void {
  downloadFile(fileName, new Blob([text], { type: `${mediaType};charset=utf-8` }));
}

export function downloadFile(fileName: string, file: Blob): void {
  const address = URL.createObjectURL(file);
  downloadAddress(fileName, address);
  // The download has not read it yet when the click returns.
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
}

export function downloadAddress(fileName: string, address: string): void {
  const link = document.createElement("a");
  link.href = address;
  link.download = fileName;
  link.click();
}
