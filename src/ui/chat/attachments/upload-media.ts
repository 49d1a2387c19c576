// Not built yet.

/** Stores an attachment beside the studio's data, so that it outlasts the page. */
export async function uploadAttachmentMedia(
  _file: File,
  _dataUrl?: string,
  _text?: string,
): Promise<{ mediaUrl?: string; filePath?: string }> {
  return {};
}
