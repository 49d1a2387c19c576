/**
 * Shows fixed text, with the year inside an element that opens on a click.
 */
export default function About() {
  return <main><h1>About us</h1><details><summary>Since when?</summary>Since 1998.</details></main>;
}
