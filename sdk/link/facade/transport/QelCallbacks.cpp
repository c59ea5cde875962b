#include "sdk/link/facade/transport/QelCallbacks.h"

using platform::Queue;

namespace {

std::vector<std::string> coreTexts(const QStringList& texts) {
  std::vector<std::string> converted;
  for (const QString& text : texts) converted.push_back(text.toStdString());
  return converted;
}

}  // namespace

platform::Error BuildQELError(int code, const std::string& text) {
  if (code == 0) return {};
  return {QelDomainQelError, code, QString::fromStdString(text), {}};
}

void QelTransferCallbackForBlock::didReceviedData(const QelDataPtr& data,
                                                  const QelErrorInfos& info) {
  const NewQelBizRecvData answer{.data = QByteArray::fromStdString(data->data),
                                 .seqno = data->seqNo,
                                 .isTlvMode = data->isTlvMode,
                                 .isFirst = !data->isTlvMode || data->tlvIndex == 1,
                                 .isFinish = !data->isTlvMode || data->isFinish};
  queue_.async([answered = answered_, answer, info] { answered(answer, info); });
}

void QelTransferCallbackForBlock::didSendDataFail(int64_t seqNo, const QelErrorInfos& info) {
  queue_.async([failed = failed_, seqNo, info] { failed(seqNo, info); });
}

void QelPushCallbackForBlock::didReceviedData(const std::string& tag, const std::string& data) {
  if (received_) received_(QString::fromStdString(tag), QByteArray::fromStdString(data));
}

void QelPushCallbackForBlock::didRegisterSuccess() {
  if (registered_) queue_.async([registered = registered_] { registered(nullptr); });
}

void QelPushCallbackForBlock::didRegisterFail(const QelErrorInfos& info) {
  if (registered_) queue_.async([registered = registered_, info] { registered(&info); });
}

void QelPushListenerForDelegate::pushArrived(const std::string& data) {
  Queue::main().async([receiver = receiver_, bytes = QByteArray::fromStdString(data)] {
    receiver->didPushArrived(bytes);
  });
}

bool QelPushListenerForDelegate::operator==(const QelPushListener& other) const {
  const auto* const same = dynamic_cast<const QelPushListenerForDelegate*>(&other);
  return same && same->receiver_ == receiver_;
}

std::vector<std::string> QelGetConfigCallbackForDelegate::extendDataKeys() {
  return coreTexts(delegate_->extendDataKeys());
}

std::vector<std::string> QelGetConfigCallbackForDelegate::extendDataSubKeysForKey(
    const std::string& section) {
  return coreTexts(delegate_->extendDataSubKeysForKey(QString::fromStdString(section)));
}

void QelGetConfigCallbackForDelegate::getConfigSuccess(
    const std::map<std::string, qelkel::Bytes>& config) {
  QMap<QString, QByteArray> sections;
  for (const auto& [name, bytes] : config) {
    if (name.empty() || bytes.empty()) continue;
    sections.insert(QString::fromStdString(name), QByteArray::fromStdString(bytes));
  }
  if (sections.isEmpty()) return;
  Queue::main().async(
      [delegate = delegate_, sections] { delegate->didGetConfigSuccess(sections); });
}

void QelGetConfigCallbackForDelegate::didGetConfigDataSuccess(
    const std::map<std::string, Section>& data) {
  QMap<QString, QMap<QString, QString>> sections;
  for (const auto& [name, section] : data) {
    if (name.empty()) continue;
    for (const auto& [key, value] : section) {
      sections[QString::fromStdString(name)].insert(QString::fromStdString(key),
                                                    QString::fromStdString(value));
    }
  }
  if (sections.isEmpty()) return;
  Queue::main().async(
      [delegate = delegate_, sections] { delegate->didGetConfigDataSuccess(sections); });
}
