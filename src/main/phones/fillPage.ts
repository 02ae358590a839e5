interface PageTemplate {
  markup: string;
  style: string;
  script: string;
}

const escapeHtml = (text: string) =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;").replaceAll('"', "&quot;");

const scriptValue = (value: unknown) => JSON.stringify(value).replaceAll("<", "\\u003c");

/**
 * One page that needs no other file. In the markup "__TEXT_HINT__" stands for the text `textHint`; the script's `start`
 * is called with the data. Values go in as they are: none is searched for tokens again.
 */
export function fillPage(
  { markup, style, script }: PageTemplate,
  texts: Record<string, string>,
  data: object,
): string {
  const program = `${script.replace(/<\/script/gi, "<\\/script")}\n;bundled.start(${scriptValue(data)});`;
  return markup.replace(/__([A-Z_]+?)__|<\/head>|<\/body>/g, (found, token?: string) => {
    if (found === "</head>") return `<style>${style}</style>${found}`;
    if (!token) return `<script>${program}</script>${found}`;
    const field = token.toLowerCase().replace(/_(.)/g, (_, letter: string) => letter.toUpperCase());
    return escapeHtml(texts[field] ?? "");
  });
}

/** The tag when it is a well-formed one. */
export const pageLanguage = (tag: string): string => (/^[A-Za-z-]{2,16}$/.test(tag) ? tag : "zh-CN");
