// What docs/ tells, as pages that any browser opens: Windows has no program for Markdown. It knows what those texts use, and no more.

/** `markdown` may link to others of its kind, which are pages too. */
export function pageFrom(markdown: string): string {
  // The first line that starts with one # and a space names the page, wherever it stands; a text
  // without one is called Tarvel.
  const title = /^# (.+)$/m.exec(markdown)?.[1] ?? "Tarvel";
  return pageOf(title, blocks(markdown.split("\n")));
}

/**
 * The title is escaped here but the body goes in as it is, so whoever calls this must have escaped
 * the text within it.
 */
export function pageOf(title: string, body: string): string {
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escaped(title)}</title>
<style>${STYLE}</style>
<main>
${body}
</main>
</html>
`;
}

/** In the colours of the control panel. */
const STYLE = `
  :root { color-scheme: dark; }
  body { margin: 0; color: #d4d3d8; background: #0d0b16; font: 17px/1.6 "Segoe UI", system-ui, sans-serif; }
  main { max-width: 800px; margin: 0 auto; padding: 32px 24px 96px; }
  h1, h2, strong, th, summary { color: #fff; }
  h1 { line-height: 1.2; }
  h2 { margin-top: 2em; }
  a { color: #b3a7ff; }
  img { max-width: 100%; border-radius: 6px; }
  code, pre { font: 14px/1.5 Consolas, monospace; background: #211f2b; border-radius: 4px; }
  code { padding: 2px 5px; }
  pre { padding: 14px 16px; white-space: pre-wrap; overflow-wrap: anywhere; }
  pre code { padding: 0; }
  table { border-collapse: collapse; }
  th, td { padding: 8px 24px 8px 0; text-align: left; border-bottom: 1px solid #2b2837; }
  li p { margin: 8px 0; }
  summary { padding: 6px 0; cursor: pointer; }
  small { margin-left: 8px; color: #9a97a6; }
`;

/**
 * The ampersand has to go first: done later, it would turn the &lt; that stands for < into
 * &amp;lt;.
 */
export function escaped(text: string): string {
  return text
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll('"', "&quot;");
}

const FENCE = "```";
const ITEM = /^(?:- |\d+\. )/;

/**
 * Looks at the first line that is left, decides what kind of block it opens, and takes that block
 * off. Each branch takes at least one line, or the loop would not end. A paragraph runs until the
 * next blank line, so a heading, list or table right below its text would become part of it.
 */
function blocks(lines: readonly string[]): string {
  const written: string[] = [];
  let rest = lines;
  /** Takes the lines for as long as they belong together. */
  const take = (belongs: (line: string, at: number) => boolean) => {
    // When every line belongs, findIndex answers -1 and all that is left is taken.
    const end = rest.findIndex((line, at) => !belongs(line, at));
    const taken = end < 0 ? rest : rest.slice(0, end);
    rest = rest.slice(taken.length);
    return taken;
  };
  while (rest.length > 0) {
    const first = rest[0]!;
    const heading = /^(#+) (.+)/.exec(first);
    if (first.trim() === "") take((line) => line.trim() === "");
    else if (heading) {
      const [{ length: level }, title] = [heading[1]!, heading[2]!];
      written.push(`<h${level}>${inline(title)}</h${level}>`);
      rest = rest.slice(1);
    } else if (first.startsWith(FENCE)) {
      // The opening fence counts as belonging only because it is at 0, and is then dropped from
      // the code.
      const [, ...code] = take((line, at) => at === 0 || !line.startsWith(FENCE));
      written.push(`<pre><code>${escaped(code.join("\n"))}</code></pre>`);
      // This is the closing fence. If the text ends without one, nothing is left and the slice
      // does no harm.
      rest = rest.slice(1);
    } else if (first.startsWith("|")) written.push(table(take((line) => line.startsWith("|"))));
    else if (ITEM.test(first)) {
      // The first item decides for the whole list, even if later ones have the other mark.
      const kind = first.startsWith("-") ? "ul" : "ol";
      written.push(`<${kind}>${items(take((line) => ITEM.test(line) || /^(\s|$)/.test(line)))}</${kind}>`);
    } else written.push(`<p>${inline(take((line) => line.trim() !== "").join(" "))}</p>`);
  }
  return written.join("\n");
}

/** What is indented belongs to the item above it. */
function items(lines: readonly string[]): string {
  // Items begin only at unindented marks; indented ones wait until blocks reads the inside of
  // their item.
  const starts = lines.flatMap((line, at) => (ITEM.test(line) ? [at] : []));
  return starts
    .map((start, place) => {
      // The last item has no next start, and slice with undefined goes on to the end.
      const [first = "", ...others] = lines.slice(start, starts[place + 1]);
      // As wide as the mark, 2 for "- " and 4 for "10. ". Lines below lose that much too, so "-
      // a", a blank line and "  - b" become "a", a blank line and "- b": a paragraph with a list
      // below it.
      const mark = ITEM.exec(first)![0].length;
      return `<li>${blocks([first.slice(mark), ...others.map((line) => line.slice(mark))])}</li>`;
    })
    .join("\n");
}

function table(lines: readonly string[]): string {
  // "| a | b |" splits into four, with an empty piece at either end that is cut off. A row
  // therefore has to end with its bar.
  const rows = lines.map((line) => line.split("|").slice(1, -1));
  const row = (cells: readonly string[], tag: string) =>
    `<tr>${cells.map((cell) => `<${tag}>${inline(cell.trim())}</${tag}>`).join("")}</tr>`;
  // The second row is the line of dashes below the head, and is skipped.
  const [head = [], , ...others] = rows;
  return `<table>\n${row(head, "th")}\n${others.map((cells) => row(cells, "td")).join("\n")}\n</table>`;
}

function inline(text: string): string {
  // Within code, nothing else has a meaning.
  return text
    .split(/(`[^`]+`)/)
    .map((part) => {
      if (part.startsWith("`") && part.length > 1) return `<code>${escaped(part.slice(1, -1))}</code>`;
      // Escaping comes first, as it would spoil the tags made after it. Pictures go before links,
      // whose pattern would also match them and leave the "!" behind. Only links to a plain name,
      // such as "rules.md", turn into .html; one with a slash or a dot before that stays as it is.
      return escaped(part)
        .replace(/!\[([^\]]*)\]\(([^)]+)\)/g, '<img src="$2" alt="$1">')
        .replace(/\[([^\]]+)\]\(([^)]+)\)/g, '<a href="$2">$1</a>')
        .replace(/(href="[\w-]+)\.md"/g, '$1.html"')
        .replace(/\*\*([^*]+)\*\*/g, "<strong>$1</strong>");
    })
    .join("");
}
