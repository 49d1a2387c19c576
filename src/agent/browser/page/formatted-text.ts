/** Markdown as the rich text that editors take when it is pasted. Tags in it stay text. */
export async function toFormattedText(markdown: string): Promise<string> {
  const [{ createElement }, { renderToStaticMarkup }, { default: Markdown }, { default: gfm }] = await Promise.all([
    import("react"), import("react-dom/server"), import("react-markdown"), import("remark-gfm"),
  ]);
  // In a letter, each line stands for itself.
  const text = markdown.replace(/(?<=\S)\r?\n(?=\S)/g, "  \n");
  return renderToStaticMarkup(createElement(Markdown, { remarkPlugins: [gfm] }, text)).replace(/>\n+</g, "><");
}
