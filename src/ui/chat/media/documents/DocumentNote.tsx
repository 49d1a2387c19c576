/** Stands in the place of a document that can't be shown. */
export function DocumentNote({ children }: { children: string }) {
  return <p className="py-8 text-center text-soft">{children}</p>;
}
