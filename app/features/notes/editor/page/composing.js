// Letters that are typed, and words that an input method composes.
'use strict';

const {Mark} = require('prosemirror-model');
const {removeSelected, splitLine} = require('edits');
const {schema} = require('note');
const {isBelowPicture} = require('selection');
const {act, completeAct, root, state, view} = require('text');

/** How long the engine may still write after it has said that the word is there. */
const END_MS = 30;
/** Of no width. Behind a link, and in a line that has just come, the engine would begin the word twice. */
const SPACER = '\u200b';

/**
 * The word being composed: its place, and the marks that it is to have. To draw them at once, the view would
 * end the composition, and leave what was composed by then. So they come when the word is there, and somebody
 * may have clicked elsewhere by then.
 */
let word = null;

function beginWord() {
  endWord();
  const {doc, selection: {$from, $to, empty}, storedMarks: chosen} = state();
  const marks = chosen || (empty ? $from.marks() : $from.marksAcross($to)) || Mark.none;
  // The engine would compose around what is selected, or in the line of a picture.
  if (!empty) act(removeSelected);
  else if (isBelowPicture($from)) act(splitLine);
  const {tr, storedMarks, selection} = state();
  const {parent, nodeBefore} = selection.$from;
  const isInNewLine = tr.doc !== doc && !parent.content.size;
  const needsSpacer = isInNewLine || !!schema.marks.link.isInSet(nodeBefore?.marks || []);
  word = {from: selection.from, to: selection.to, marks};
  if (needsSpacer) tr.insertText(SPACER);
  if (needsSpacer || storedMarks) view.dispatch(tr.setStoredMarks(null));
  view.composing = true;
}

function handleChange({mapping}) {
  if (word) Object.assign(word, {from: mapping.map(word.from, -1), to: mapping.map(word.to, 1)});
}

function endWord() {
  if (!word) return;
  const {tr, doc} = state();
  const {from, to, marks} = word;
  word = null;
  const hasSpacer = doc.textBetween(from, from + 1) === SPACER;
  let hasOthers = hasSpacer;
  doc.nodesBetween(from, to, node => {
    hasOthers ||= node.isText && !Mark.sameSet(node.marks, marks);
  });
  if (!hasOthers) return;
  tr.removeMark(from, to);
  marks.forEach(mark => tr.addMark(from, to, mark));
  completeAct(hasSpacer ? tr.delete(from, from + 1) : tr);
}

root.addEventListener('compositionstart', beginWord, true);
root.addEventListener('compositionend', () => {
  const ended = word;
  setTimeout(() => ended === word && endWord(), END_MS);
});
// What a key does then is another act.
root.addEventListener('keydown', () => view.composing || endWord(), true);

function handleTextInput({state: {doc}}, from, to, text) {
  return from === to && isBelowPicture(doc.resolve(from)) && act(tr => splitLine(tr).insertText(text));
}

module.exports = {endWord, handleTextInput, handleChange};
