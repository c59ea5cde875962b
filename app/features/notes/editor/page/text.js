// The text in the page, and the one way to read and change it.
'use strict';

const {EditorState, Selection, TextSelection} = require('prosemirror-state');
const {EditorView} = require('prosemirror-view');
const {partLines} = require('edits');
const {History} = require('history');
const {isBlank} = require('note');
const {PictureView} = require('pictures');
const {noteOf} = require('reader');
const {report, reportItems} = require('reports');
const {stylesOf} = require('selection');

/** Of the menus that the formatting bar opens over the page. */
const MENU_HEIGHT = 44;

const root = document.getElementById('zvrichTextField');
const history = new History();
let isEditable = false;
let selectionTimer = 0;

const view = new EditorView({mount: root}, {
  state: EditorState.create({doc: noteOf('')}),
  dispatchTransaction: tr => dispatch(tr.docChanged ? partLines(tr) : tr),
  editable: () => isEditable,
  attributes: ({doc}) => ({class: isBlank(doc) ? 'field blank' : 'field'}),
  nodeViews: {picture: node => new PictureView(node)},
  handleScrollToSelection: () => (requestAnimationFrame(showCaret), true),
});

/** The engine tells of what it has done a moment later. So nobody else asks the view for its state. */
function state() {
  view.domObserver.forceFlush();
  view.domObserver.flush();
  return view.state;
}

function dispatch(tr) {
  const before = view.state;
  view.updateState(before.apply(tr));
  view.someProp('handleChange', follow => follow(tr));
  if (tr.docChanged && !tr.doc.eq(before.doc)) textHasChanged(tr, before);
  else if (tr.selectionSet) history.endAct();
  reportSelectionLater();
}
function textHasChanged(tr, before) {
  const origin = tr.getMeta('origin');
  if (origin === 'rest') history.complete(tr);
  else if (origin !== 'history') history.remember(tr, before, view.composing);
  report('input', {id: root.id, ...caret()});
}

/** What is one act of the user. `change` gives its transaction, or nothing. */
function act(change, {showsCaret = true} = {}) {
  const now = state();
  history.endAct();
  const tr = change(now.tr, now);
  if (tr) view.dispatch(tr);
  history.endAct();
  if (showsCaret) requestAnimationFrame(showCaret);
  return true;
}
/** What belongs to the last act. */
const completeAct = tr => dispatch(tr.setMeta('origin', 'rest'));

function turn(command) {
  const tr = history.turn(command, state());
  if (tr) dispatch(tr.setMeta('origin', 'history'));
  showCaret();
  return true;
}

/**
 * Another note, or none, or what several people have made of this one: where one has given an item a second line,
 * and another has taken it out of its list, these are two.
 */
function load(doc, caret = doc.content.size) {
  history.clear();
  const loaded = EditorState.create({doc, selection: Selection.near(doc.resolve(caret), -1)});
  view.updateState(loaded.apply(partLines(loaded.tr)));
  reportSelectionLater();
}

// --- The selection ---

/** `choose` finds it in the text as it is now. */
function select(choose) {
  const {doc, selection, tr} = state();
  dispatch(tr.setSelection(choose(doc, selection)));
}
const selectBetween = (from, to = from) => select(doc => TextSelection.create(doc, from, to));
/** What is typed later would replace what was selected. */
const endSelection = () =>
    state().selection.empty || select((doc, {$to}) => Selection.near($to, -1));

/** The view puts back the selection that it knows, over that of a click it has not heard of. */
function focus() {
  state();
  view.focus();
}
// So it does 20 ms after a click has brought it the keyboard.
root.addEventListener('focus', () => setTimeout(state, 20), true);
function setEditable(now) {
  if (now === isEditable) return;
  endSelection();
  isEditable = now;
  view.updateState(view.state);
}

/** In the coordinates of the page. */
function caret() {
  if (!view.state.selection.empty) return {};
  const {top, bottom} = view.coordsAtPos(view.state.selection.head);
  return {yOffset: Math.round(top + scrollY), height: Math.round(bottom - top)};
}
/** The engine scrolls there only for what is typed. */
function showCaret() {
  if (!view.state.selection.empty || !isEditable) return;
  const {top, bottom} = view.coordsAtPos(view.state.selection.head);
  const above = Math.max(top, bottom - MENU_HEIGHT);
  const below = bottom + MENU_HEIGHT - innerHeight;
  if (above < 0 || below > 0) scrollBy(0, above < 0 ? above : below);
}
/** Once for all that happens at a time. */
function reportSelectionLater() {
  clearTimeout(selectionTimer);
  selectionTimer = setTimeout(() => {
    report('selection-changed', caret());
    reportItems('selection-style', stylesOf(view.state));
  });
}

module.exports = {
  root, view, state, act, completeAct, turn, load, select, selectBetween, endSelection, focus, setEditable,
  showCaret, endAct: () => history.endAct(),
};
