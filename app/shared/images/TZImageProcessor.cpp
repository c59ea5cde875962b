#include "app/shared/images/TZImageProcessor.h"

#include "base/Process.h"

TZImageProcessor& TZImageProcessor::shareInstance() {
  return *base::shared<TZImageProcessor>();
}

void TZImageProcessor::processImage(const ui::Image& image, const TZImageOperations& operationList,
                                    Complete complete) const {
  if (operationList.empty()) return complete({image, {}});
  operationQueue_.async([image, operationList, complete = std::move(complete)] {
    TZImageResult result{image, {}};
    for (const auto& operation : operationList) result = operation->processOperation(result.image);
    complete(result);
  });
}

QString TZImageProcessor::keyForOperationList(const TZImageOperations& operationList) {
  QString key;
  for (const auto& operation : operationList) key += operation->operationName() + '-';
  return key;
}
