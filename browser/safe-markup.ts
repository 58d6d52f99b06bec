const KEPT = new Set('A B BR BUTTON DIV EM H2 H3 H4 HR I LI OL P SECTION SMALL SPAN STRONG TABLE TBODY TD TH TR UL'.split(' '));
/** Of these not even the text is for anybody to read. */
const DROPPED = new Set(['SCRIPT', 'STYLE', 'TEMPLATE', 'IFRAME', 'OBJECT', 'NOSCRIPT']);
const ATTRIBUTES = ['class', 'id', 'aria-label'];

function copyInto(target: Node, source: Node): void {
  for (const node of source.childNodes) {
    if (node instanceof Text) target.appendChild(new Text(node.data));
    if (!(node instanceof Element) || DROPPED.has(node.tagName.toUpperCase())) continue;
    if (!KEPT.has(node.tagName)) {
      copyInto(target, node);
      continue;
    }
    const copy = document.createElement(node.tagName);
    for (const name of ATTRIBUTES) if (node.hasAttribute(name)) copy.setAttribute(name, node.getAttribute(name)!);
    const href = node.getAttribute('href');
    if (copy instanceof HTMLAnchorElement && href) {
      copy.href = href;
      if (!/^https?:$/.test(copy.protocol)) copy.removeAttribute('href');
    }
    copyInto(copy, node);
    target.appendChild(copy);
  }
}

/** Text with its headings, lists and links, built anew from what can do no harm. */
export function safeMarkup(markup: string): DocumentFragment {
  const fragment = document.createDocumentFragment();
  // A parsed document runs nothing and loads nothing.
  copyInto(fragment, new DOMParser().parseFromString(markup, 'text/html').body);
  return fragment;
}
