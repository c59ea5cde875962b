// Scenes with documents: a web page, a PDF file, a picture to zoom, a page to type into.
#include <QPdfWriter>
#include <QTemporaryDir>

#include "app/gallery/Pages.h"
#include "platform/desk/WebView.h"
#include "platform/documents/PdfDocument.h"
#include "platform/ui/controls/Button.h"
#include "platform/ui/controls/ProgressView.h"
#include "platform/ui/layout/Pin.h"
#include "platform/ui/pages/NavigationController.h"
#include "platform/ui/pages/ProgressOverlay.h"
#include "platform/ui/text/TextView.h"
#include "platform/ui/view/Drawing.h"
#include "platform/ui/view/Fonts.h"
#include "platform/ui/view/ImageView.h"
#include "platform/ui/view/Theme.h"
#include "platform/ui/view/TiledView.h"

namespace gallery {
namespace {

using namespace ui;

const char kArticle[] = R"html(<!doctype html><meta charset=utf-8>
<meta name=viewport content="width=device-width">
<style>body{font:17px/1.7 sans-serif;margin:20px;color:#22272f}h1{font-size:24px;line-height:1.35}
.by{color:#8a919c;font-size:13px}.pic{height:180px;border-radius:10px;margin:18px 0;
background:linear-gradient(#8ec5fc,#e0c3fc 60%,#3c6e47 60%)}a{color:#367be7}</style>
<h1>把照片留在身边：备份的三个好习惯</h1><p class=by>Zelvar 生活 · 2026年12月26日</p>
<div class=pic></div>
<p>手机会丢、会坏，照片却只有一份。打开自动备份，每天连上无线网络时，新的照片就会悄悄存到云端。</p>
<p>第二个习惯是整理。按时间和地点分好的相册，几年后依然能在一分钟内找到那天的晚霞。</p>
<p>最后，定期看一看回收站。删错的文件会保留三十天，<a href="zelvar-gallery://Open?Page=Trash">去看看</a>。</p>
<p>第三方应用也可以把文件交给它保管。</p><p style="height:500px">更多内容</p>)html";

/// An article with a thin line of progress above it.
class ArticlePage final : public ViewController, public desk::WebViewDelegate {
 public:
  ArticlePage() { setTitle("正文"); }
  void viewDidLoad() override {
    web_ = view()->add(std::make_shared<desk::WebView>());
    progress_ = view()->add(std::make_shared<ProgressView>());
    web_->setDelegate(this);
    web_->loadHtml(kArticle, "https://zelvar.example/");
  }
  void viewDidLayoutSubviews() override {
    web_->setFrame(view()->bounds().adjusted(0, topGuideLength(), 0, 0));
    progress_->setFrame(QRectF(0, topGuideLength(), view()->width(), 2));
  }
  void didProgress(desk::WebView&, double share) override {
    progress_->setProgress(share, true);
    progress_->setHidden(share >= 1);
  }

 private:
  std::shared_ptr<desk::WebView> web_;
  std::shared_ptr<ProgressView> progress_;
};

/// The pages of a PDF file, painted in tiles, zoomed by pinching.
class PdfPage final : public ViewController, public ScrollDelegate {
 public:
  PdfPage() { setTitle("合同.pdf"); }
  void viewDidLoad() override {
    view()->setBackgroundColor(Theme::separator);
    const QString path = folder_.filePath("contract.pdf");
    write(path);
    document_ = std::make_shared<platform::PdfDocument>(path);
    scroll_ = view()->add(std::make_shared<ScrollView>(view()->bounds()));
    scroll_->setResizing(kFills);
    scroll_->setDelegate(this);
    content_ = scroll_->add(std::make_shared<View>());
    double y = 10;
    const double width = view()->width() - 20;
    for (int i = 0; i < document_->pageCount(); ++i) {
      const double zoom = width / document_->pageSize(i).width();
      const double height = document_->pageSize(i).height() * zoom;
      const auto document = document_;
      auto page = content_->add(
          std::make_shared<TiledView>([document, i, zoom](const QRectF& part, double scale) {
            const QRectF inPage(part.topLeft() / zoom, part.size() / zoom);
            return Image(document->picture(i, scale * zoom, inPage), scale * zoom);
          }));
      page->setThumbnail(Image(document_->picture(i, 0.5), 0.5));
      page->setFrame(QRectF(10, y, width, height));
      y += height + 10;
    }
    content_->setFrame(QRectF(0, 0, view()->width(), y));
    scroll_->setContentSize(content_->size());
    scroll_->setZoomRange(1, 10);
  }
  View* viewForZooming(ScrollView&) override { return content_.get(); }
  void didEndZooming(ScrollView&, View*, double zoom) override {
    for (const auto& page : content_->children()) static_cast<TiledView&>(*page).setZoom(zoom);
  }

 private:
  static void write(const QString& path) {
    QPdfWriter writer(path);
    writer.setResolution(72);
    QPainter painter(&writer);
    for (int page = 0; page < 3; ++page) {
      if (page > 0) writer.newPage();
      painter.setFont(systemFont(22));
      painter.drawText(QRectF(0, 20, 480, 40), Qt::AlignCenter, "房屋租赁合同");
      painter.setFont(systemFont(11));
      for (int line = 0; line < 24; ++line) {
        painter.drawText(
            10, 100 + line * 24,
            QString("第%1条  双方约定的内容写在这里，租金按月支付，押金在合同结束后退还。")
                .arg(page * 24 + line + 1));
      }
    }
  }

  QTemporaryDir folder_;
  std::shared_ptr<platform::PdfDocument> document_;
  std::shared_ptr<ScrollView> scroll_;
  ViewPtr content_;
};

/// Feedback: text that wraps, a hint, a button that wakes up with the first letter.
class FeedbackPage final : public ViewController, public TextViewDelegate {
 public:
  FeedbackPage() { setTitle("意见反馈"); }
  void viewDidLoad() override {
    view()->setBackgroundColor(Theme::groupedBackground);
    text_ = view()->add(std::make_shared<TextView>());
    text_->setPlaceholder("请写下您遇到的问题或建议");
    text_->setBackgroundColor(Qt::white);
    text_->setCornerRadius(8);
    text_->setTextInsets({12, 12, 12, 12});
    text_->setTextDelegate(this);
    setAdjustsScrollInsets(false);
    count_ = view()->add(std::make_shared<Label>("0/200", systemFont(12), Theme::hintText));
    send_ = view()->add(std::make_shared<Button>("提交"));
    send_->setBackgroundImage(Image::named("btn_blue"));
    send_->setBackgroundImage(Image::named("btn_blue_disable"), ButtonState::disabled);
    send_->setTitleColor(Qt::white);
    send_->setEnabled(false);
    send_->onTap(weakly([this](Control&) {
      view()->endEditing();
      auto tip = view()->add(std::make_shared<ProgressOverlay>(view()->bounds()));
      tip->setCustomView(std::make_shared<ImageView>(Image::named("ico_tip_succcess")));
      tip->setDetails("感谢您的反馈");
      tip->show(true);
      tip->hide(true, 2);
    }));
    Pin(text_).left(12).right(12).below(topGuide().get(), 14).height(160);
    Pin(count_).right(24).below(text_.get(), 6);
    Pin(send_).left(12).right(12).below(count_.get(), 14).height(44);
  }
  bool shouldChange(TextView& view, TextRange range, const QString& text) override {
    return view.editor().isComposing() || view.text().size() - range.length + text.size() <= 200;
  }
  void didChange(TextView& view) override {
    count_->setText(QString("%1/200").arg(view.text().size()));
    send_->setEnabled(!view.text().isEmpty());
  }
  void touchesEnded(const Touch&) override { view()->endEditing(); }

 private:
  std::shared_ptr<TextView> text_;
  std::shared_ptr<Label> count_;
  std::shared_ptr<Button> send_;
};

}  // namespace

PagePtr articlePage() {
  return std::make_shared<ArticlePage>();
}
PagePtr pdfPage() {
  return std::make_shared<PdfPage>();
}
PagePtr feedbackPage() {
  return std::make_shared<FeedbackPage>();
}

}  // namespace gallery
