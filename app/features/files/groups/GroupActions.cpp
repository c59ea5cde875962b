#include "app/features/files/groups/GroupActions.h"

#include "app/common/NotificationNames.h"
#include "app/common/ZVNotification.h"
#include "app/common/text/ZelvarErrorMessage.h"
#include "app/features/files/groups/ZVAlbumGroupPolicy.h"
#include "app/shared/actions/ActionSupport.h"
#include "app/shared/actions/NamePrompt.h"
#include "app/shared/views/messages/ZVMessageTip.h"
#include "base/Process.h"
#include "platform/foundation/queues/Queue.h"
#include "platform/ui/pages/Question.h"
#include "sdk/cloud/facade/ZelvarSDK.h"
#include "sdk/cloud/model/ZelvarGroup.h"

using platform::Error;

namespace {

constexpr qsizetype kLongestNewName = 14;
constexpr int kRenamedDespiteError = 105;
constexpr int kGroupNotEmpty = 10924;
const QString kNamePlaceholder = "请输入组名";

using NameCheck = std::function<Error(const QString& name)>;

/// Comes back with the typed text until the check accepts it.
void askForName(ui::ViewController& page, const NamePrompt& prompt, const NameCheck& check) {
  NamePrompt checked = prompt;
  checked.confirmed = page.weakly([&page, prompt, check](const QString& name) {
    const Error refusal = check(name);
    if (!refusal) {
      ZVMessageTip::loading();
      return prompt.confirmed(name);
    }
    ZVMessageTip::error(cloudErrorDesc(refusal, "相册分组名称不合法，请重新输入"));
    NamePrompt again = prompt;
    again.text = name;
    askForName(page, again, check);
  });
  checked.show(page);
}

void confirm(ui::ViewController& page, const QString& question, std::function<void()> request) {
  const auto send = [request = std::move(request)] {
    ZVMessageTip::loading();
    request();
  };
  ui::Question{.title = question, .form = ui::Question::sheet}.ask(send, &page);
}

void showSuccess(const QString& text, int64_t groupId) {
  ZVMessageTip::success(text);
  postGroupListChanged(groupId);
}

void showFailure(const QString& text, const Error& error) {
  actions::logFailure(text + "：", error);
  actions::showFailure(error, text);
}

}  // namespace

void postGroupListChanged(int64_t groupId) {
  ZVNotification::postNotificationName(kZVPicGroupListChangedNotification, {},
                                       QVariantMap{{"groupid", qint64{groupId}}});
}

void ZVUIAlbumAddAction::executeInViewController(ui::ViewController& page, GroupActionDone done) {
  const auto answered = [done](int64_t groupId, const QString&, const Error& error) {
    error ? showFailure("创建相册分组失败", error) : showSuccess("创建相册分组成功", groupId);
    if (done) done(!error);
  };
  const auto create = [answered](const QString& name) {
    base::shared<ZelvarSDK>()->createGroup(name, platform::onMain(answered));
  };
  askForName(page,
             {.title = "新建一个分组",
              .placeholder = kNamePlaceholder,
              .maxLength = kLongestNewName,
              .confirmed = create},
             std::bind_front(&ZVAlbumGroupPolicy::checkAlbumGroupName, ZVAlbumGroupPolicy::make()));
}

void ZVUIAlbumNameModifyAction::executeInViewController(ui::ViewController& page,
                                                        const ZelvarGroupPtr& group,
                                                        GroupActionDone done) {
  const auto check = [group, policy = ZVAlbumGroupPolicy::make()](const QString& name) {
    if (name == group->groupName()) return cloudErrorWithCodeDesc(-2, "已经是该相册分组名了");
    return policy->checkAlbumGroupName(name);
  };
  const auto rename = [group, done](const QString& name) {
    const auto answered = [=](const Error& error) {
      if (error && error.code != kRenamedDespiteError) {
        showFailure("重命名分组失败", error);
      } else {
        group->setGroupName(name);
        showSuccess("重命名成功", group->groupId());
      }
      done(!error);
    };
    base::shared<ZelvarSDK>()->modifyGroup(group->groupId(), group->groupName(), name,
                                           platform::onMain(answered));
  };
  askForName(page,
             {.title = "重命名分组",
              .placeholder = kNamePlaceholder,
              .text = group->groupName(),
              .acceptsAnyText = true,
              .confirmed = rename},
             check);
}

void ZVUIAlbumModifyFrontCoverAction::executeInViewController(ui::ViewController& page,
                                                              const ZelvarGroupPtr& group,
                                                              const ZelvarFilePtr& cover,
                                                              GroupActionDone done) {
  const auto answered = [group, done](const Error& error) {
    if (error) {
      actions::showFailure(cloudErrorWithCodeDesc(error.code), "照片分组封面设置失败");
    } else {
      showSuccess("照片分组封面设置成功", group->groupId());
    }
    done(!error);
  };
  confirm(page, "您确定将该图片设置为当前相册分组的封面", [=] {
    base::shared<ZelvarSDK>()->setGroupCover(group->groupId(), cover->fid(), cover->pdirkey(),
                                             platform::onMain(answered));
  });
}

void ZVUIAlbumDeleteAction::executeInViewController(ui::ViewController& page,
                                                    const ZelvarGroupPtr& group,
                                                    GroupActionDone done) {
  const auto answered = [group, done](const Error& error) {
    if (error) {
      const char* const notEmpty =
          error.code == kGroupNotEmpty ? "无法删除非空的照片分组" : nullptr;
      actions::showFailure(cloudErrorWithCodeDesc(error.code, notEmpty), "删除分组失败");
    } else {
      ZVMessageTip::hide(true);
      postGroupListChanged(group->groupId());
    }
    done(!error);
  };
  confirm(page, "确定删除该分组吗？删除后，组内的照片将被移动到未分组中", [=] {
    base::shared<ZelvarSDK>()->deleteGroup(group->groupId(), group->groupName(),
                                           platform::onMain(answered));
  });
}
