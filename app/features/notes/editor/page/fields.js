// The field of the page, as the app calls it.
'use strict';

const {endWord} = require('composing');
const {element} = require('inert');
const {merged} = require('merge');
const {schema, isBlank, picturesIn} = require('note');
const pictures = require('pictures');
const {noteOf} = require('reader');
const {report} = require('reports');
const text = require('text');
const {htmlOf} = require('writer');

/** The caret's place in what several have written: in its line, or about there if others changed that. */
function caretIn(doc, {$head}) {
  let place = Math.min($head.pos, doc.content.size);
  doc.forEach((line, pos) => {
    if (line === $head.node(1)) place = pos + $head.pos - $head.before(1);
  });
  return place;
}

const sourcesIn = doc => picturesIn(doc).map(pictures.sourceOf)
    .filter(source => source && !source.startsWith('data:'));

class ContentField {
  constructor(node) {
    this.node = node;
    this.multiline = false;
    for (const name of ['in', 'out']) {
      node.addEventListener(`focus${name}`, () => report(`focus-${name}`, {id: node.id}));
    }
    report('new-field', {id: node.id});
  }
  setPlaceholderText(text) { this.node.dataset.placeholder = text; }
  setPlaceholderColor(color) { this.node.style.setProperty('--placeholder-color', color); }
  enableEditing() { text.setEditable(true); }
  disableEditing() { text.setEditable(false); }
  isMultiline() { return this.multiline; }
  setMultiline(multiline) { this.multiline = multiline; }
  isRightToLeftTextEnabled() { return this.node.dir === 'rtl'; }
  enableRightToLeftText(enabled) { this.node.dir = enabled ? 'rtl' : 'ltr'; }

  isEmpty() { return !this.getHTML(); }
  getHTML() {
    const {doc} = text.state();
    return isBlank(doc) ? '' : htmlOf(doc.content);
  }
  getBody() {
    return [this.getHTML(), this.isEmpty(), this.getImageSrcs(), this.isAddingPictures()];
  }
  isAddingPictures() { return picturesIn(text.state().doc).some(pictures.isAwaited); }
  /** A web address must not hold the separator: what follows it would pass for a local path. */
  getImageSrcs() {
    return sourcesIn(text.state().doc)
        .map(source => /^http/i.test(source) ? source.replaceAll('|', '%7C') : source).join('||');
  }
  setHTML(html) { text.load(noteOf(html)); }
  setPlainText(words) {
    const lines = element('div', {style: 'white-space: pre'});
    lines.textContent = words;
    text.load(noteOf(lines.outerHTML));
  }
  strippedHTML() {
    const {doc} = text.state();
    return doc.textBetween(0, doc.content.size, '\n');
  }
  focus() { text.focus(); }
  blur() {
    text.state();
    this.node.blur();
    text.endSelection();
  }

  /**
   * Takes in what others have made of the text that was known, beside what has been written here since. Gives
   * the body, and their text as this page writes it; null where both have changed the same words.
   */
  followHTML(known, html) {
    if (text.view.composing) return null;  // the word would be torn apart
    endWord();
    const linesOf = doc => doc.content.content;
    const theirs = noteOf(html);
    const {doc, selection} = text.state();
    const lines = merged(linesOf(noteOf(known)), linesOf(doc), linesOf(theirs));
    if (!lines) return null;
    const both = schema.node('doc', null, lines);
    if (!both.eq(doc)) text.load(both, caretIn(both, selection));
    return [...this.getBody(), isBlank(theirs) ? '' : htmlOf(theirs.content)];
  }
}

module.exports = {ContentField};
