// What the pictures of a note show, and where they are stored. The text names each by a key that never
// changes, so that no undo and no other phone meets any of this.
'use strict';

/**
 * By key: {id, url, source, data}. The app knows it by its `id`. The page reads no files, so `url` shows the
 * bytes that the app has handed it. `source` is what is stored; '' while the app makes a file of it.
 */
const records = new Map();
/** Those in the page. */
const views = new Set();
let standIn = '';

const isRemote = source => /^(https?:|data:image\/)/i.test(source);

function urlOf(base64) {
  const bytes = Uint8Array.from(atob(base64), letter => letter.charCodeAt(0));
  return URL.createObjectURL(new Blob([bytes]));
}

/** Empty for a source that no note can show. */
function keyOf(source) {
  for (const [key, record] of records) if (record.source && record.source === source) return key;
  return records.has(source) || isRemote(source) ? source : '';
}
function sourceOf(key) {
  const record = records.get(key);
  if (record) return record.source || record.data;
  return isRemote(key) ? key : '';
}
/** For other notes, which know no file of this one. */
const portableSourceOf = key => records.get(key)?.data || sourceOf(key);
const idOf = key => records.get(key)?.id || '';
const isAwaited = key => records.get(key)?.source === '';

function addFile(id, path, base64) {
  const data = base64 && `data:image/jpeg;base64,${base64}`;
  records.set(path, {id, url: urlOf(base64), source: path, data});
}
/** Gives its key. The app asks for the file by the id, or else by the key. */
function addAwaited(id = '', data = '') {
  const key = `new:${records.size}`;
  const base64 = data.replace(/^data:.*;base64,/, '') || standIn;
  records.set(key, {id: id || key, url: urlOf(base64), source: '', data});
  return key;
}

const withId = id => [...records.values()].filter(record => record.id === id);
/** Also where an undo has taken it out of the text. */
function change(id, values) {
  withId(id).forEach(record => Object.assign(record, values));
  views.forEach(view => view.show());
}
const becomeFile = (id, path) => change(id, records.get(path));
/** No file will come of it. Whether it can stay, with the bytes that the page has. */
function endWaiting(id) {
  const awaited = withId(id).filter(({source}) => source === '');
  for (const record of awaited) record.source = record.data || null;
  return awaited.some(({data}) => data);
}

/** For the schema's pictures: what the record says, and what the page has named beside it. */
class PictureView {
  constructor(node) {
    this.node = node;
    this.dom = document.createElement('img');
    this.show();
    views.add(this);
  }
  show() {
    const {src, ...others} = this.node.attrs;
    const {url = src, source, failure = ''} = records.get(src) || {};
    if (this.dom.getAttribute('src') !== url) this.dom.src = url;
    for (const [name, value] of Object.entries(others)) if (value) this.dom.setAttribute(name, value);
    this.dom.className = failure ? 'failed' : source === '' ? 'placeholder' : '';
    if (failure) this.dom.title = failure;
  }
  ignoreMutation() { return true; }
  destroy() { views.delete(this); }
}

module.exports = {
  keyOf, sourceOf, portableSourceOf, idOf, isAwaited, addFile, addAwaited, withId, change, becomeFile, endWaiting,
  PictureView, setStandIn(base64) { standIn = base64; },
};
