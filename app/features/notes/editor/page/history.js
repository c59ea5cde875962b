// Undo and redo.
'use strict';

const {Mapping} = require('prosemirror-transform');

/** Of all acts that others' text is to leave. To move more would stop the page for seconds. */
const MOST_STEPS = 1000;

const inverted = tr => tr.steps.map((step, i) => step.invert(tr.docs[i])).reverse();

/** How much a step takes out of the text. */
const sizeOfRemoved = ({slice, from, to, gapFrom = to, gapTo = to}) =>
    slice ? gapFrom - from + to - gapTo : 0;

/** Letters that were typed or deleted, one after the other, go back together. */
function kindOf({steps}) {
  const [{slice}] = steps;
  const isInLine = steps.length === 1 && slice && !slice.openStart && !slice.openEnd &&
      !slice.content.firstChild?.isBlock;
  return !isInLine ? '' : slice.size ? 'type' : 'delete';
}

/**
 * Each act: the steps that take it back, and what was selected before. What others write is no act: the
 * steps move to where their letters are then.
 */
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
  }

  /** Past what others have written. A step that would take that out, too, is left out. */
  follow(written) {
    for (const acts of Object.values(this.acts)) {
      let count = acts.reduce((sum, {steps}) => sum + steps.length, 0);
      while (count > MOST_STEPS && acts.length > 1) count -= acts.shift().steps.length;
      let mapping = written;
      for (const act of [...acts].reverse()) {
        act.steps = act.steps.flatMap(step => {
          const mapped = step.map(mapping);
          const moved = mapped && sizeOfRemoved(mapped) <= sizeOfRemoved(step) ? mapped : null;
          const maps = [step.getMap().invert(), ...mapping.maps, ...moved ? [moved.getMap()] : []];
          mapping = new Mapping(maps, moved ? [0, maps.length - 1] : undefined);
          return moved ? [moved] : [];
        });
        act.selection = act.selection.map(mapping);
      }
    }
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
