// Undo and redo.
'use strict';

const inverted = tr => tr.steps.map((step, i) => step.invert(tr.docs[i])).reverse();

/** Letters that were typed or deleted, one after the other, go back together. */
function kindOf({steps}) {
  const [{slice}] = steps;
  const isInLine = steps.length === 1 && slice && !slice.openStart && !slice.openEnd &&
      !slice.content.firstChild?.isBlock;
  return !isInLine ? '' : slice.size ? 'type' : 'delete';
}

/** Each act: the steps that take it back, and what was selected before. */
class History {
  constructor() { this.clear(); }
  clear() {
    this.acts = {undo: [], redo: []};
    this.isOpen = false;
  }
  /** What is written next is an act of its own. */
  endAct() { this.isOpen = false; }

  remember(tr, {selection}, isComposing) {
    const {from, to, slice} = tr.steps[0];
    const kind = kindOf(tr);
    const last = this.acts.undo.at(-1);
    const goesOn = this.isOpen && kind && last?.kind === kind && !this.acts.redo.length &&
        (from === last.end || to === last.end || isComposing);
    const end = slice ? from + slice.size : 0;
    if (goesOn) Object.assign(last, {steps: [...inverted(tr), ...last.steps], end});
    else this.acts.undo.push({kind, end, steps: inverted(tr), selection: selection.getBookmark()});
    this.acts.redo = [];
    this.isOpen = true;
  }

  /** The rest of the last act. */
  complete(tr) {
    this.acts.undo.at(-1)?.steps.unshift(...inverted(tr));
    this.acts.redo = [];
  }

  /** The change that takes back, or brings back, the last act; null where there is none. */
  turn(command, {tr, selection}) {
    const act = this.acts[command].pop();
    if (!act) return null;
    act.steps.forEach(step => tr.maybeStep(step));
    tr.setSelection(act.selection.resolve(tr.doc));
    const other = command === 'undo' ? 'redo' : 'undo';
    this.acts[other].push({kind: '', steps: inverted(tr), selection: selection.getBookmark()});
    this.isOpen = false;
    return tr;
  }
}

module.exports = {History};
