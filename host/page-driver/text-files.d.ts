/** The text of a file, taken in when the host is built. */
declare module "*?raw" {
  const text: string;
  export default text;
}
