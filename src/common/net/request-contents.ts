/** What a request carries: JSON, or the fields of a form by their names. A text without fields stays one. */
export function contentsOf(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch {
    return /^[^\s=]+=/.test(body) ? fieldsOf(new URLSearchParams(body)) : body;
  }
}

/** A name that comes several times, such as that of chosen rows, has a list. */
function fieldsOf(form: URLSearchParams): Record<string, string | string[]> {
  return Object.fromEntries([...new Set(form.keys())].map((name) => {
    const [first = "", ...others] = form.getAll(name);
    return [name, others.length > 0 ? [first, ...others] : first];
  }));
}
