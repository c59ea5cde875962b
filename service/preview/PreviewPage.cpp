#include "service/preview/PreviewPage.h"

namespace service {

const char kPreviewPage[] = R"html(<!DOCTYPE html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
<style>
  body { margin: 0; font: 15px/1.7 "Noto Sans CJK SC", sans-serif; color: #232323; }
  /* As the client shows a document of its own: a single page stands in the middle. */
  body.paper { display: flex; flex-direction: column; justify-content: center;
               box-sizing: border-box; min-height: 100vh; background: #aaa; }
  /* The client's bars lie over a document. */
  body.document { padding: 72px 0 52px; }
  .sheet { display: grid; flex: none; place-items: center; margin-bottom: 10px; background: #fff;
           color: #8a919c; }
  .sheet:last-of-type { margin-bottom: 0; }
  img { display: block; width: 100%; }
  .text { margin: 0 10px; font-size: 14px; line-height: 2; white-space: pre-wrap;
          overflow-wrap: anywhere; }
  .notice { margin: 35vh 30px 0; text-align: center; color: #8a919c; }
  .row { display: flex; align-items: center; gap: 12px; height: 56px; margin-left: 15px;
         padding-right: 15px; border-bottom: 0.5px solid #e5e5e5; user-select: none; }
  .row svg { flex: none; width: 28px; height: 28px; fill: none; stroke: #9aa5b8; stroke-width: 1.5;
             stroke-linecap: round; stroke-linejoin: round; }
  .row svg.folder { fill: #ffc247; stroke: #ffc247; }
  .row span { flex: 1; overflow: hidden; white-space: nowrap; text-overflow: ellipsis; }
  .row small { color: #8a919c; }
</style>
<body>
<script>
const shapes = {
  folder: 'M3 6a1 1 0 0 1 1-1h5l2 2.5h9a1 1 0 0 1 1 1V18a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1z',
  file: 'M14 3H6a1 1 0 0 0-1 1v16a1 1 0 0 0 1 1h12a1 1 0 0 0 1-1V8zv5h5',
  up: 'M9 14 4 9l5-5M4 9h11a5 5 0 0 1 0 10h-3',
};
let file = null;
let next = 0;  // where the document goes on; null at its end
let total = 0;
let isFetching = false;

function add(tag, properties, parent = document.body) {
  return parent.appendChild(Object.assign(document.createElement(tag), properties));
}

// From a frame, so that the page's own loads are not disturbed.
function tell(command, values) {
  const src = `jsbridge://qpreview/${command}?p=${encodeURIComponent(JSON.stringify(values))}`;
  const frame = add('iframe', {hidden: true, src}, document.documentElement);
  setTimeout(() => frame.remove(), 30000);
}

async function ask(what, query) {
  const search = new URLSearchParams({type: file.fileType, ...query});
  const response = await fetch(`${what}?${search.toString().replaceAll('+', '%20')}`,
      {headers: {'X-Preview-Key': file.downloadkey, 'X-Preview-Cookie': file.cookie}});
  if (response.ok) return response;
  throw new RangeError(await response.text() || '在线预览错误');
}

function showNotice(textContent) {
  add('p', {className: 'notice', textContent});
}

function textOf(failure) {
  return failure instanceof RangeError ? failure.message : '加载失败，请检查网络';
}

function showFailure(failure) {
  showNotice(textOf(failure));
}

// Only the pictures near the screen are fetched; one that fails is tried when it comes near again.
const nearScreen = new IntersectionObserver(changes => {
  for (const {target, isIntersecting} of changes) {
    if (!isIntersecting || target.querySelector('img')) continue;
    ask('picture', {page: target.page}).then(response => response.blob()).then(
        picture => target.replaceChildren(
            Object.assign(new Image(), {src: URL.createObjectURL(picture)})),
        failure => target.textContent = textOf(failure));
  }
}, {rootMargin: '150% 0px'});

function addPage({text, page, width, height}) {
  if (text !== undefined) return add('div', {className: 'text', textContent: text});
  document.body.classList.add('paper');
  const sheet = add('div', {className: 'sheet', page});
  sheet.style.aspectRatio = `${width} / ${height}`;
  nearScreen.observe(sheet);
}

function tellPosition() {
  const above = [...document.body.querySelectorAll('.sheet, .text')].filter(
      page => page.offsetTop <= scrollY + innerHeight / 2);
  tell('updatePage', {curPage: Math.max(above.length, 1), totalPage: total});
}

let positionTimer = null;
addEventListener('scroll', () => positionTimer ??= setTimeout(() => {
  positionTimer = null;
  if (total > 0) tellPosition();
}, 200));

function addRow(shape, name, detail, folder) {
  const row = add('div', {className: 'row'});
  row.innerHTML = `<svg class="${shape}" viewBox="0 0 24 24"><path d="${shapes[shape]}"/></svg>`;
  add('span', {textContent: name}, row);
  add('small', {textContent: detail}, row);
  row.onclick = () => tell('openFile', {isFolder: Number(shape != 'file'), path: folder});
}

const commands = {
  init(values) { file = values; },

  async addMorePage() {
    if (isFetching) return;
    isFetching = true;
    document.body.classList.add('document');
    try {
      // Until it scrolls: only scrolling asks for more.
      while (next !== null) {
        const batch = await (await ask('pages', {from: next})).json();
        batch.pages.forEach(addPage);
        ({next, total} = batch);
        if (document.body.offsetHeight > scrollY + 3 * innerHeight) break;
      }
    } catch (failure) {
      next = null;
      showFailure(failure);
    }
    isFetching = false;
    tell('loadFinish', {hasMore: Number(next !== null), stage: 1});
  },

  async showFileList() {
    const path = file.path || '';
    if (path) addRow('up', '返回上一级', path.split('/').at(-2), path.replace(/[^/]*\/$/, ''));
    try {
      const {entries, hidden} = await (await ask('files', {path})).json();
      for (const {name, isFolder, size} of entries) {
        addRow(isFolder ? 'folder' : 'file', name, size, path + name + (isFolder ? '/' : ''));
      }
      if (entries.length == 0) showNotice('文件夹是空的');
      if (hidden > 0) showNotice(`还有${hidden}项，解压后可以查看`);
    } catch (failure) {
      showFailure(failure);
    }
    // Stage 0: the client sends "init" again after the next load.
    tell('loadFinish', {hasMore: 0, stage: 0});
  },
};
window.qpreview = {onClientResponse(command, values) { commands[command](values); }};
</script>)html";

}  // namespace service
