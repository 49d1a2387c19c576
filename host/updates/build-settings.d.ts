/** What the build was given, filled in as it runs. */
interface ImportMeta {
  readonly env: Readonly<Record<string, string | undefined>>;
}
