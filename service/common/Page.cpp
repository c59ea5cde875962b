#include "service/common/Page.h"

namespace service {
namespace {

constexpr auto kPageHead = R"(<!doctype html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width">
<style>
body { font: 15px/1.6 sans-serif; color: #4a5260; max-width: 34em; margin: 20px auto;
       padding: 0 15px; overflow-wrap: anywhere }
h1, h2 { margin: 20px 0 4px } h1 { font-size: 20px } h2 { font-size: 17px }
p { margin: 0 0 8px } small { color: #888a8c } img, video { max-width: 100% }
a { color: #367be7; text-decoration: none } form { margin: 0 0 10px }
:focus-visible { outline-color: #367be7 }
input, button { font: inherit; box-sizing: border-box; width: 100%; height: 44px; margin-top: 10px;
                border-radius: 5px }
input { padding: 0 12px; border: 1px solid #dee5ec }
button { color: #fff; background: #367be7; border: 0 }
button + button { color: #4a5260; background: #e6e9ee }
</style>
)";

}  // namespace

std::string page(const std::string& title, const std::string& body) {
  return kPageHead + ("<title>" + title + "</title>\n") + body;
}

}  // namespace service
