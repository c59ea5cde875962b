#pragma once

/// Each tries to run `hit()`, to leave the page or to name a file; beside it, what may stay.
inline constexpr struct {
  const char* html;
  const char* cleaned;
} kHostileNotes[] = {
    {"a<script>hit()</script>b", "ab"},
    {"<img src=\"http://127.0.0.1:1/x\" onerror=\"hit()\">", "<img src=\"http://127.0.0.1:1/x\">"},
    {"<b ONMOUSEOVER=hit() class=k>a</b>", "<b class=\"k\">a</b>"},
    {"<input type=checkbox autofocus onfocus=hit()><input type=file>", "<input type=\"checkbox\">"},
    {"<a href=\" jav&#x61;script:hit()\">a</a>", "<a>a</a>"},
    {"<a href=\"callback-dom-loaded:\">a</a>", "<a>a</a>"},
    {"<iframe srcdoc=\"<script>parent.hit()</script>\">b</iframe>a", "a"},
    {"<object data=\"file:///etc/passwd\"></object><embed src=\"file:///etc/passwd\">a", "a"},
    {"<form action=\"http://127.0.0.1:1/\"><button>a</button></form>", "a"},
    {"<meta http-equiv=\"refresh\" content=\"0;url=about:blank\">a", "a"},
    {"<base href=\"file:///etc/\"><link rel=stylesheet href=passwd>a", "a"},
    {"<img src=\"file:///etc/passwd\"><img src=\"/etc/passwd\"><img src=\"../passwd\">a", "a"},
    {"<svg onload=hit()><script>hit()</script></svg>a", "a"},
    {"<math><mtext><table><mglyph><style><img src=x onerror=hit()>", "<table></table>"},
    {"<noscript><p title=\"</noscript><img src=x onerror=hit()>\">a",
     "<p title=\"&lt;/noscript&gt;&lt;img src=x onerror=hit()&gt;\">a</p>"},
    {"<textarea></b><img src=x onerror=hit()></textarea>",
     "&lt;/b&gt;&lt;img src=x onerror=hit()&gt;"},
    {"a<body onload=hit()>b<!--><img src=x onerror=hit()>-->", "ab-->"},
    {"<p id=zvrichTextField style=\"color:red;background:url(file:///x);position:fixed\">a</p>",
     "<p style=\"color:red\">a</p>"},
    {"<i style=\"posi!importanttion:fixed;color:red!important\">a</i>",
     "<i style=\"posi;color:red\">a</i>"},
    {"<i style=\"background-image:-webkit-image-set('http://127.0.0.1:1/' 1x)\">a</i>",
     "<i style=\"\">a</i>"},
    {"\");hit();(\"\\\u2028", "\");hit();(\"\\\u2028"},
};
