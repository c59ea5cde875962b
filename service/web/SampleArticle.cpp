#include "service/web/SampleArticle.h"

#include "service/web/Responses.h"

namespace service {
namespace {

constexpr auto kArticlePath = "/articles/coffee";
constexpr auto kArticle = R"(<!doctype html>
<meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>手冲咖啡入门</title>
<body style="font-family: sans-serif; margin: 1.2em; line-height: 1.8; color: #222">
<h2>手冲咖啡入门</h2>
<p>好喝的手冲只要三样东西：新鲜的豆子、合适的水温，和一点耐心。</p>
<ol>
<li>十五克豆子，磨到砂糖粗细。</li>
<li>用九十二度的水闷蒸三十秒。</li>
<li>分两次绕圈注水，共二百四十克。</li>
</ol>
<p>太苦就磨粗一点，太酸就磨细一点。</p>
<p><a href="/store">本文由 Zelvar 收藏</a></p>
)";

void describeSampleArticle(base::Deployment& deployment, const std::string& origin) {
  deployment.setText("sample.article", origin + kArticlePath);
}

void addSampleArticle(Web& web) {
  web.add(kArticlePath, [](const base::HttpRequest&) { return html(kArticle); });
}

}  // namespace

const WebService kSampleArticle{describeSampleArticle, addSampleArticle};

}  // namespace service
