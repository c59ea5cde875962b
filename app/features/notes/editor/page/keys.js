// What keys do that the engine doesn't.
'use strict';

const {AllSelection} = require('prosemirror-state');
const {schema, LINE, CODE, isPlain} = require('note');
const {removeSelected, splitLine, joinLines} = require('edits');
const {moveItems, toggleMark} = require('formats');
const {linesIn, everyLine} = require('selection');
const {act, state, turn} = require('text');

// --- Return ---

/** A second Return at its end leaves it. */
function breakCode(tr) {
  const {$from} = tr.selection;
  const isAtEnd = $from.parentOffset === $from.parent.content.size;
  if (!isAtEnd || !$from.parent.textContent.endsWith('\n')) return tr.insertText('\n');
  return tr.split($from.pos, 1, [{type: LINE}]).delete($from.pos - 1, $from.pos);
}

/** An item without words ends its list, or leads to the outer one. */
function leaveList(tr) {
  const {$from} = tr.selection;
  const {attrs} = $from.parent;
  const outer = attrs.depth > 1 ? {depth: attrs.depth - 1} : {list: '', depth: 0, box: null, style: ''};
  return tr.setNodeMarkup($from.before(), null, {...attrs, number: null, ...outer});
}

const pressReturn = ({shiftKey}) => act((tr, before) => {
  const {parent} = removeSelected(tr).selection.$from;
  if (parent.type === CODE) return breakCode(tr);
  if (shiftKey) return tr.replaceSelectionWith(schema.node('break'));
  return parent.content.size || isPlain(parent) ? splitLine(tr, before) : leaveList(tr);
});

// --- Deleting ---

/** At the beginning of a line, its check box goes first, then its list, then the line. */
function pressBackspace() {
  const {selection: {$from, empty}} = state();
  if (!empty) return act(removeSelected);
  if ($from.parentOffset) return false;
  const {parent} = $from;
  const start = $from.before();
  const {list, box} = parent.attrs;
  // With the check box of an item without words goes its dot, which nobody saw.
  const goesWhole = parent.type === CODE || isPlain(parent) || (list && box !== null && !parent.content.size);
  if (goesWhole) return act(tr => start > 0 ? joinLines(tr, start) : null);
  const left = box !== null ? {box: null} : {list: '', depth: 0, number: null};
  return act(tr => tr.setNodeMarkup(start, null, {...parent.attrs, ...left}));
}
function pressDelete() {
  const {selection: {$from, empty}} = state();
  if (!empty) return act(removeSelected);
  if ($from.parentOffset < $from.parent.content.size) return false;
  return act(tr => {
    const end = $from.after();
    const next = tr.doc.resolve(end).nodeAfter;
    if (next?.type.name === 'rule') return tr.delete(end, end + 1);
    return next?.isTextblock ? joinLines(tr, end) : null;
  });
}

// --- Moving ---

/** It never leaves the text, where the next keys would go nowhere. */
function pressTab({shiftKey}) {
  const now = state();
  if (everyLine(now, ({list}) => list)) return moveItems(shiftKey ? -1 : 1);
  // Who selects several lines means to move them, not to replace them.
  if (!shiftKey && linesIn(now).length < 2) act(tr => tr.insertText('\t'));
  return true;
}

/** From an empty line, the engine would go to the beginning of the text. */
function pressHome() {
  const {$head} = state().selection;
  return /(^|\n)$/.test($head.parent.textBetween(0, $head.parentOffset, '', '\n'));
}
/** Behind the space at which a line wraps, what is typed would join the next word. */
function pressEnd({shiftKey}) {
  const {parent, nodeAfter} = state().selection.$head;
  if (parent.type === CODE && nodeAfter?.text?.startsWith('\n')) return true;
  const selection = getSelection();
  const alter = shiftKey ? 'extend' : 'move';
  selection.modify(alter, 'forward', 'lineboundary');
  const {nodeBefore, nodeAfter: next} = state().selection.$head;
  const wraps = nodeBefore?.text?.endsWith(' ') && next && next.type !== schema.nodes.break;
  if (wraps) selection.modify(alter, 'backward', 'character');
  return true;
}

// --- All together ---

const KEYS = {
  Enter: pressReturn,
  Backspace: pressBackspace,
  Delete: pressDelete,
  Tab: pressTab,
  Home: pressHome,
  End: pressEnd,
};
const WITH_CONTROL = {
  b: () => toggleMark('bold'),
  i: () => toggleMark('italic'),
  u: () => toggleMark('underline'),
  z: ({shiftKey}) => turn(shiftKey ? 'redo' : 'undo'),
  y: () => turn('redo'),
  a: () => act(tr => tr.setSelection(new AllSelection(tr.doc))),
  Enter: pressReturn,
};

function handleKeyDown(_, event) {
  state();  // else a letter would go where the caret was
  const {key, ctrlKey, altKey, shiftKey} = event;
  if (shiftKey && key === 'Delete') return false;  // cuts
  const name = key.length === 1 ? key.toLowerCase() : key;
  const press = ctrlKey ? !altKey && WITH_CONTROL[name] : KEYS[name];
  return press ? press(event) : false;
}

/** The engine's own menus have them, too. */
function beforeinput(_, event) {
  const command = {historyUndo: 'undo', historyRedo: 'redo'}[event.inputType];
  if (!command) return false;
  event.preventDefault();
  return turn(command);
}

module.exports = {handleKeyDown, handleDOMEvents: {beforeinput}};
