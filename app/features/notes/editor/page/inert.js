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

function styleOf(declarations) {
  const {style} = inert.createElement('i');
  style.cssText = declarations;
  return style;
}

module.exports = {inert, parse, element, styleOf};
