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
  body.document { padding: 72px 0 52px; transform-origin: 0 0; }
  .sheet { display: grid; flex: none; place-items: center; margin-bottom: 10px; background: #fff;
           color: #8a919c; user-select: none; }
  .sheet:last-of-type { margin-bottom: 0; }
  img { display: block; width: 100%; }
  .text { margin: 0 10px; font-size: 14px; line-height: 2; white-space: pre-wrap;
          overflow-wrap: anywhere; }
  .notice { margin: 35vh 30px 0; text-align: center; color: #8a919c; }
  /* As the client lists files: the sign of their kind, and names cut in the middle. */
  .row { position: relative; display: flex; align-items: center; gap: 10px; height: 55px;
         padding: 0 15px 0 10px; font-size: 17px; user-select: none; }
  .row::after { content: ''; position: absolute; left: 55px; right: 0; bottom: 0;
                border-bottom: 0.5px solid #bfbfbf; }
  .row svg { flex: none; width: 23px; padding: 8.5px; border-radius: 8px; fill: none; stroke: #fff;
             stroke-width: 1.9; stroke-linecap: round; stroke-linejoin: round; }
  .row svg.folder { fill: #fff; }
  .row span { flex: 1; overflow: hidden; white-space: pre; }
  .row small { font-size: 13px; color: #9b9b9b; }
</style>
<body>
<script>
const paper = 'M14 3H6a1 1 0 0 0-1 1v16a1 1 0 0 0 1 1h12a1 1 0 0 0 1-1V8zv5h5';
const signs = {
  folder: ['#ffc247', 'M3 6a1 1 0 0 1 1-1h5l2 2.5h9a1 1 0 0 1 1 1V18a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1z'],
  up: ['#9aa5b8', 'M9 14 4 9l5-5M4 9h11a5 5 0 0 1 0 10h-3'],
  file: ['#9aa5b8', paper],
  txt: ['#7c8ca8', paper + 'M9 12h6M9 16h6'],
  doc: ['#4a8bf0', paper + 'M9 12h6M9 16h6'],
  xls: ['#34b37a', 'M4 4h16v16H4zM4 9.5h16M4 15h16M12 4v16'],
  ppt: ['#f2793d', 'M12 3 3 7.5l9 4.5 9-4.5zM3 12l9 4.5 9-4.5M3 16.5 12 21l9-4.5'],
  pdf: ['#e8574a', 'M12 6v14M12 6c-2-2-5-2-9-2v14c4 0 7 0 9 2 2-2 5-2 9-2V4c-4 0-7 0-9 2'],
  picture: ['#35b6c4', 'M4 4h16v16H4zM20 15l-4-4L7 20M9 8v1'],
  music: ['#f06a8a', 'M9 18V5l11-2v13M9 18a3 3 0 1 1-6 0 3 3 0 0 1 6 0M20 16a3 3 0 1 1-6 0 3 3 0 0 1 6 0'],
  film: ['#7a6bf0', 'M2 6h14v12H2zM16 11l6-4v10l-6-4'],
  zip: ['#a07be0', 'M2 4h20v5H2zM4 9v11h16V9M10 13h4'],
};
const kinds = [
  ['txt', /\.(txt|md|log)$/i], ['doc', /\.(docx?|rtf|wps)$/i], ['xls', /\.(xlsx?|csv|et)$/i],
  ['ppt', /\.(pptx?|dps)$/i], ['pdf', /\.pdf$/i],
  ['picture', /\.(jpe?g|png|gif|bmp|webp|tiff?|hei[cf]|avif|dng)$/i],
  ['music', /\.(mp3|wav|m4a|aac|flac|ape|ogg|wma|amr)$/i],
  ['film', /\.(mp4|mov|m4v|3gp|avi|mkv|webm|wmv|flv|rmvb|mpe?g|m?ts)$/i],
  ['zip', /\.(zip|rar|7z|tar|t?gz|iso|jar)$/i],
];
let file = null;
let next = 0;  // where the document goes on; null at its end
let total = 0;
let isFetching = false;
let zoom = 1;
let held = null;  // the place that a pinch began at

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
      page => page.offsetTop * zoom <= scrollY + innerHeight / 2);
  tell('updatePage', {curPage: Math.max(above.length, 1), totalPage: total});
}

let positionTimer = null;
addEventListener('scroll', () => positionTimer ??= setTimeout(() => {
  positionTimer = null;
  if (total > 0) tellPosition();
}, 200));

// What lies under the fingers, or the mouse, at scale 1 stays there.
function pinch({scale, x, y}) {
  if (!document.body.classList.contains('paper')) return;
  if (scale === 1) held = {zoom, left: (scrollX + x) / zoom, top: (scrollY + y) / zoom};
  zoom = Math.min(Math.max(held.zoom * scale, 1), 5);
  document.body.style.transform = `scale(${zoom})`;
  scrollTo(held.left * zoom - x, held.top * zoom - y);
}
addEventListener('dblclick', ({clientX: x, clientY: y}) => {
  pinch({scale: 1, x, y});
  pinch({scale: zoom > 1 ? 0 : 3, x, y});
});

// In the middle: the end tells the kind.
function cutToFit(name, place) {
  const letters = [...name];
  if (letters.length <= 12) return name;  // has always room
  const pen = document.createElement('canvas').getContext('2d');
  pen.font = getComputedStyle(place).font;
  const room = place.clientWidth;
  let text = name;
  for (let kept = letters.length - 1; kept > 1 && pen.measureText(text).width > room; --kept) {
    text = letters.slice(0, Math.ceil(kept / 2)).join('') + '…' +
           letters.slice(letters.length - Math.floor(kept / 2)).join('');
  }
  return text;
}

function addRow(sign, name, detail, isFolder, path) {
  const row = add('div', {className: 'row'});
  const [color, shape] = signs[sign];
  row.innerHTML =
      `<svg class="${sign}" viewBox="0 0 24 24" style="background: ${color}"><path d="${shape}"/></svg>`;
  const place = add('span', {}, row);
  add('small', {textContent: detail}, row);
  place.textContent = cutToFit(name, place);
  row.onclick = () => tell('openFile', {isFolder: Number(isFolder), path});
}

function signOf(name) {
  const kind = kinds.find(([, names]) => names.test(name));
  return kind ? kind[0] : 'file';
}

const commands = {
  pinch,

  init(values) { file = values; },

  async addMorePage() {
    if (isFetching) return;
    isFetching = true;
    document.body.classList.add('document');
    document.querySelector('.notice')?.remove();
    try {
      // Until it scrolls: only scrolling asks for more.
      while (next !== null) {
        const batch = await (await ask('pages', {from: next})).json();
        batch.pages.forEach(addPage);
        ({next, total} = batch);
        if (document.documentElement.scrollHeight > scrollY + 3 * innerHeight) break;
      }
    } catch (failure) {
      if (failure instanceof RangeError) next = null;  // else it goes on once there is a network
      showFailure(failure);
    }
    isFetching = false;
    tell('loadFinish', {hasMore: Number(next !== null), stage: 1});
  },

  async showFileList() {
    const path = file.path || '';
    if (path) {
      addRow('up', '返回上一级', path.split('/').at(-2), true, path.replace(/[^/]*\/$/, ''));
    }
    try {
      const {entries, hidden} = await (await ask('files', {path})).json();
      for (const {name, isFolder, size} of entries) {
        const place = path + name + (isFolder ? '/' : '');
        addRow(isFolder ? 'folder' : signOf(name), name, size, isFolder, place);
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
