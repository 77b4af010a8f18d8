/** What stands on a printed page, line by line, with "|" between the places of a table and ordinary spaces. */
export const printedLines = (page: string): string[] =>
  page
    .replace(/^.*<body>|<(?:button|script).*$/gs, '')
    .replace(/<\/t[dh]><t/g, '|<t')
    .replace(/<\/span><span/g, '|<span')
    .replace(/<\/(?:div|tr|h2|p)>|<div[^>]*>|<br>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .split('\n')
    .map((line) => line.replace(/\s+/g, ' ').trim())
    .filter(Boolean);
