// HTML that is looked at, or written, without being in the page: nothing of it loads or runs.
'use strict';

const inert = document.implementation.createHTMLDocument('');

function parse(html) {
  const holder = inert.createElement('div');
  holder.innerHTML = html;
  return holder;
}

/** Attributes without a value are left out. */
function element(tag, attributes) {
  const made = inert.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== null && value !== '') made.setAttribute(name, value);
  }
  return made;
}

/** Later declarations stand above earlier ones of the same name. */
function styleOf(declarations, isKept = () => true) {
  const {style} = inert.createElement('i');
  style.cssText = declarations;
  for (const name of [...style]) if (!isKept(name, style.getPropertyValue(name))) style.removeProperty(name);
  return style.cssText;
}
/** What a node's own style says, where the names match. */
const lookOf = ({style}, names) => style?.length ?
    styleOf(style.cssText, (name, value) => names.test(name) && value !== 'normal') : '';

module.exports = {inert, parse, element, styleOf, lookOf};
