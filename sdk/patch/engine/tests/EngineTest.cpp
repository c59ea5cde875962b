#include <gmock/gmock.h>
#include <sched.h>

#include "base/Simulation.h"
#include "base/Wait.h"
#include "platform/foundation/queues/Queue.h"
#include "sdk/patch/engine/Fixora.h"
#include "sdk/patch/engine/JTOCEngine.h"
#include "sdk/patch/engine/NativeCall.h"
#include "sdk/patch/engine/ScriptContext.h"
#include "sdk/patch/runtime/ClassBuilder.h"

namespace {

struct Pair {
  int first;
  double second;
};
struct Large {
  double values[100];
};

}  // namespace

template <>
constexpr auto patch::kStructEncoding<Pair> = "{Pair=id}";
template <>
constexpr auto patch::kStructEncoding<Large> =
    "{Large=dddddddddddddddddddddddddddddddddddddddddddddddddd"
    "dddddddddddddddddddddddddddddddddddddddddddddddddd}";

namespace patch {
namespace {

using namespace std::chrono_literals;
using ::testing::AnyOf;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Not;

/// Not open to scripts.
struct Ticket {
  int number;
};

struct Counter : std::enable_shared_from_this<Counter> {
  virtual ~Counter() = default;

  int add(int amount) {
    PATCHABLE(Counter::add, amount);
    return total += amount;
  }
  static QString label() {
    PATCHABLE_STATIC(Counter, label);
    return "class";
  }
  int take(const Ticket& ticket, const std::function<int(const Ticket&)>& price) {
    PATCHABLE(Counter::take, ticket, price);
    return total += price(ticket);
  }
  virtual QString name() const { return "counter"; }
  virtual QRectF inset(const QRectF& rect) const { return rect; }

  int total = 0;
  std::set<QString> heard;
};

struct Clicker : Counter {
  QString name() const override { return "clicker"; }
};

QString nameOf(const std::shared_ptr<Counter>& counter) {
  return send<&Counter::name>(*counter, [&] { return counter; });
}

void openCounter() {
  using Fold = std::function<int(const QString&, bool)>;
  ClassBuilder<Counter>("Counter")
      .replaceable<&Counter::add>("add:")
      .replaceable<&Counter::take>("take:at:")
      .replaceable<&Counter::name>("name")
      .replaceable<&Counter::inset>("inset:")
      .replaceable<&Counter::label>("name")
      .method("hear:if:",
              [](Counter& self, const QVariant& value, bool flag) {
                self.heard.insert(describe(QVariantList{value, flag}));
              })
      .method("heard",
              [](const Counter& self) {
                return QStringList(self.heard.begin(), self.heard.end()).join(' ');
              })
      .classMethod("fold:", [](const Fold& fold) { return fold ? fold("text", true) : -1; })
      .classMethod("doubler", [] { return std::function([](int number) { return 2 * number; }); })
      .classMethod("pair",
                   [] {
                     return Pair{1, 2.5};
                   })
      .classMethod("sum:", [](const Pair& pair) { return pair.first + pair.second; })
      .classMethod("large", [] { return Large{}; })
      .classMethod("last:", [](const Large& large) { return large.values[99]; })
      .classMethod("fourth:", [](int* numbers) { return numbers[3]; })
      .classMethod("largest", [] { return UINT64_MAX; })
      .classMethod("isLargest:", [](uint64_t number) { return number == UINT64_MAX; })
      .classMethod("describe:", &describe)
      .classMethod("addOnQueue:",
                   [](Counter& counter) {
                     int total = 0;
                     platform::Queue("other").sync([&] { total = counter.add(1); });
                     return total;
                   })
      .classMethod("callOnQueue:",
                   [](const std::function<void()>& call) { platform::Queue("other").sync(call); })
      .classMethod("isLocked", [] { return ScriptContext::shared().lock().isHeldHere(); });
  Runtime::shared().addProtocol("Sized", {{"half:", "d@:d"}});
}

struct Listener : FixoraDelegate {
  void deDaduvLog(const QString& line) override { log.push_back(line.toStdString()); }
  void FixoraException(const QString& message, int64_t type) override {
    exceptions.push_back(std::to_string(type) + " " + message.toStdString());
  }
  void deDaduvError(const QString& error) override { log.push_back(error.toStdString()); }
  void tzOverideFunAreRuning(const QVariant&, const QString& selector) override {
    overrides.push_back(selector.toStdString());
  }

  std::vector<std::string> log, exceptions, overrides;
};

class EngineTest : public ::testing::Test {
 protected:
  using Cases = std::initializer_list<std::pair<const char*, const char*>>;

  EngineTest() { start(); }
  void TearDown() override { EXPECT_THAT(listener->exceptions, IsEmpty()); }

  void start() {
    inApp([&] {
      openCounter();
      Fixora::shareInstance()->setDelegate(listener);
      Fixora::shareInstance()->startJTEngine();
    });
    run("require('NSObject, Counter')");
  }
  void inApp(const base::Block& block) { machine.call(program, block); }
  /// The script's value as text.
  std::string run(const QString& script) {
    QString value;
    inApp([&] { value = JTOCEngine::evaluateScript(script).toString(); });
    return value.toStdString();
  }
  void expectValues(Cases cases) {
    for (const auto& [script, value] : cases) EXPECT_EQ(run(script), value) << script;
  }
  std::vector<std::string> takeExceptions() { return std::exchange(listener->exceptions, {}); }

  const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
  const std::shared_ptr<Counter> counter = std::make_shared<Counter>();
  base::Simulation machine{1};
  base::Simulation::Program program = machine.start("app");
};

/// The engine's watchdog ends the program when a strike meets the end of the one before, about once
/// in 5,000 stops. On one processor they do not meet.
struct OneProcessor {
  OneProcessor() {
    cpu_set_t first;
    CPU_ZERO(&first);
    CPU_SET(sched_getcpu(), &first);
    EXPECT_EQ(sched_setaffinity(0, sizeof first, &first), 0);
  }
};
class StoppedScriptTest : OneProcessor, public EngineTest {};

TEST(ScriptTextTest, CallsAreRewrittenAndNamedAsSelectors) {
  EXPECT_EQ(JTOCEngine::scriptChange("a . b (1).c.d; '.名(' + 1.5 + x.(y)."),
            "a .__c(\"b\")(1).c.d; '.__c(\"名\")(' + 1.5 + x.(y).");
  const std::tuple<const char*, int, const char*> names[] = {
      {"load", 0, "load"}, {"set", 1, "set:"},    {"a_b", 0, "a:b:"},    {"a__b", 1, "a_b:"},
      {"a__b", 0, "a_b"},  {"a___b", 2, "a_:b:"}, {"a: b_:", 2, "a:b_:"}};
  for (const auto& [name, count, selector] : names) EXPECT_EQ(JTNameRule(name, count), selector);
}

TEST_F(EngineTest, AMethodIsReplacedTwiceAndRestored) {
  run("defineClass('Counter', {add: function(n) { return self.ORIGadd(n * 10) + 1 }})");
  inApp([&] { EXPECT_EQ(counter->add(1), 11); });
  run("defineClass('Counter', {add: function(n) { return -self.ORIGadd(n) }})");
  inApp([&] {
    EXPECT_EQ(counter->add(1), -11);
    Fixora::shareInstance()->resetAllPatch(true, true);
    EXPECT_EQ(counter->add(1), -12);
    Fixora::shareInstance()->resetAllPatch(false, true);
    EXPECT_EQ(counter->add(1), 13);
  });
  EXPECT_THAT(listener->overrides, ElementsAre("add:", "add:", "add:", "add:"));
}

TEST_F(EngineTest, AnAddedMethodKeepsItsLastScriptAfterAReset) {
  run("defineClass('Counter', {extra: function() { return 1 }});"
      "defineClass('Counter', {extra: function() { return 2 }}); resetAllPatch()");
  EXPECT_EQ(run("Counter.new().extra()"), "2");
}

TEST_F(EngineTest, PatchesReachTheirOwnClassAndKindOnly) {
  run("defineClass('Clicker : Counter', {name: function() { return self.ORIGname().toJS() + '!' "
      "}});"
      "defineClass('Counter', {}, {name: function() { return 'patched class' }})");
  inApp([&] {
    EXPECT_EQ(nameOf(std::make_shared<Clicker>()), "clicker!");
    EXPECT_EQ(nameOf(counter), "counter");
    EXPECT_EQ(Counter::label(), "patched class");
  });
}

TEST_F(EngineTest, SuperStartsFromTheClassOfTheRunningMethod) {
  run(R"(
    defineClass('Counter', {name: function() { return 'A' + self.ORIGname().toJS() }});
    defineClass('B : Counter', {name: function() { return 'B' + self.super().name().toJS() }});
    defineClass('C : B', {}))");
  EXPECT_EQ(run("C.alloc().init().name().toJS()"), "BAcounter");
}

TEST_F(EngineTest, TheOriginalRunsExactlyOnceWhenAScriptThrowsOrNeverEnds) {
  inApp([] { ScriptContext::shared().limitTime(0.1); });
  for (const QString body :
       {"missing()", "self.ORIGadd(n); missing()", "[].toOC().objectAtIndex(1)",
        "var o = {}; o.o = o; return o", "for (;;);",
        "try { Counter.fold(block('a, b', () => { for (;;); })) } catch (e) {} for (;;);",
        "OCTry_Catch_Final(block(() => { for (;;); }), block('e', () => { for (;;); }))",
        "return self.add(n)",
        "dispatch_apply(-1, dispatch_get_global_queue(0, 0), block(function() {}))",
        "return sectionFun(() => sectionBlock('a', () => sectionNext('a')))"}) {
    run("defineClass('Counter', {add: function(n) {" + body + "}})");
    counter->total = 0;
    inApp([&] { EXPECT_EQ(counter->add(5), 5); });
    EXPECT_EQ(counter->total, 5);
    // Who has run out of stack can run out of time on the long way back.
    EXPECT_THAT(takeExceptions(),
                AnyOf(ElementsAre(HasSubstr("1 js exception: ")),
                      ElementsAre(Not(HasSubstr("Timeout")), HasSubstr("Timeout"))));
    EXPECT_EQ(run("typeof self + typeof callStack"), "undefinedundefined");
  }
}

TEST_F(EngineTest, WhatIsNotOpenPassesThroughAndNoMistakeWithItReachesTheApp) {
  for (const QString body :
       {"return self.ORIGtake_at(ticket, price)", "self.ORIGtake_at(nil, price)", "price(7)"}) {
    run("defineClass('Counter', {take_at: function(ticket, price) {" + body + "}})");
    counter->total = 0;
    inApp([&] {
      EXPECT_EQ(counter->take({3}, [](const Ticket& ticket) { return ticket.number; }), 3);
    });
    EXPECT_EQ(counter->total, 3) << body.toStdString();
    EXPECT_EQ(takeExceptions().size(), body.startsWith("return") ? 0 : 1);
  }
}

TEST_F(EngineTest, AnotherReceiversOriginalDoesNotCountAsItsOwn) {
  run("var other = Counter.new();"
      "defineClass('Counter', {add: function(n) {"
      "  if (self.isSameObj(other)) return self.ORIGadd(n);"
      "  other.add(100); missing() }})");
  inApp([&] { EXPECT_EQ(counter->add(5), 5); });
  EXPECT_EQ(counter->total, 5);
  EXPECT_THAT(takeExceptions(), ElementsAre(HasSubstr("missing")));
}

/// As at a sign-out, which waits for the queue of a backup that asks for a patched setting.
TEST_F(EngineTest, AScriptThatWaitsForAQueueLeavesTheMethodsCalledThereUnpatched) {
  run("defineClass('Counter', {add: function(n) { return self.ORIGadd(n) + 10 }})");
  EXPECT_EQ(run("Counter.addOnQueue(Counter.new())"), "1");
  EXPECT_THAT(takeExceptions(), ElementsAre(HasSubstr("add: runs unpatched")));
  inApp([&] { EXPECT_EQ(counter->add(1), 11); });
}

TEST_F(EngineTest, AScriptThatWaitsForAQueueGetsTheCallbacksOfThatQueueLater) {
  run("var calls = 0; Counter.callOnQueue(block(function() { ++calls }))");
  EXPECT_THAT(takeExceptions(), ElementsAre(HasSubstr("a callback comes late")));
  machine.runFor(1s);
  EXPECT_EQ(run("calls"), "1");
}

TEST_F(StoppedScriptTest, ItCallsNothingWithLostArguments) {
  run("var counter = Counter.new()");
  inApp([] { ScriptContext::shared().limitTime(1e-3); });
  for (int stop = 0; stop < 100; ++stop) {
    run("for (;;) counter.hear_if({a: [7, 'b']}, true)");
    EXPECT_THAT(takeExceptions(), ElementsAre(HasSubstr("Timeout")));
  }
  inApp([] { ScriptContext::shared().limitTime(1); });
  expectValues({{"counter.heard().toJS()", "({a = (7, b)}, true)"}});
}

TEST_F(EngineTest, TheDelegateHearsEachKindOfFailure) {
  const Cases cases = {
      {"var = ;", "1 js exception: SyntaxError"},
      {"(1).foo()", "1 <in js> js Exception: Number can't call foo"},
      {"throw new Error('oh')", "2 js exception, \nmsg: oh, \nstack: \n "},
      {"defineClass('Counter', {bad: ['{x@:', function() {}]})", "malformed type encoding"},
      {"dispatch_sync(dispatch_queue_create('q', nil), block(function() {}))", "Deadlock"},
      {nullptr, "3 script is nil"},
      {"Counter.new().foo(1)", "4 unrecognized selector foo: for instance <Counter>"},
      {"Counter.foo()", "4 unrecognized selector foo for class Counter"},
      {"require('Nobody').foo()", "5 class<Nobody> is not exist"},
      {"nil.foo()", "6 <in js> nil can't call foo"},
  };
  for (const auto& [script, report] : cases) {
    run(script);
    EXPECT_THAT(takeExceptions(), ElementsAre(HasSubstr(report)));
  }
  run("console.log(1, nil, '%s', nsnull);"
      "defineClass('Counter', {odd: ['v@:Di', function(a, b) "
      "{}]}).new().jsCallOCByString('odd')(1, 2)");
  EXPECT_THAT(listener->log, ElementsAre("DEDaduv.log: 1nil%s<null>", "error type D"));

  machine.call(machine.start("unstarted"), [&] {
    Fixora::shareInstance()->setDelegate(listener);
    Fixora::shareInstance()->addDEDaduvWithJScript("console.log(1)", true);
  });
  EXPECT_THAT(takeExceptions(), ElementsAre("89 You should start Fixora before use it."));
}

TEST_F(EngineTest, ValuesCrossInBothDirections) {
  expectValues({
      {"Counter.describe([0, false, true, 1.5, null, {a: nsnull}]).toJS()",
       "(0, nil, true, 1.5, nil, {a = <null>})"},
      {"JSON.stringify({a: ['x', 0, nil]}.toOC().toJS())", R"({"a":["x",0,false]})"},
      {"'ab'.toOC().stringByAppendingString('c').length()", "3"},
      {"[Counter.largest() === 2 ** 62, Counter.isLargest(Counter.largest())]", "true,1"},
      {"[isNSNotFound(NSNotFound), isNSNotFound(7)]", "true,false"},
      {"var c = Counter.new(); [c.isSameObj(c.init()), c.isSameObj(Counter.new())]", "1,0"},
      {"c.setProp_forKey(7, 'k'); [c.getProp('k'), c.getProp('other')]", "7,false"},
      {"[c.isKindOfClass(NSObject), NSObject.new().isKindOfClass(c.class())]", "1,0"},
      {"defineClass('S : NSObject <Sized>', {half: function(x) { return x / 2 }});"
       "[getMethodSignature('S', 'half:').toJS(), S.new().half(3)]",
       "d@:d,1.5"},
  });
}

TEST_F(EngineTest, StructuresCrossAsDictionariesOrDeclaredMemory) {
  run("defineClass('Counter', {inset: function(r) {"
      "  return {x: r.toJS().x * 2, y: -3.2, width: 100.5} }})");
  inApp([&] {
    EXPECT_EQ(send<&Counter::inset>(
                  *counter, [&] { return counter; }, QRectF(5.5, 1, 1, 1)),
              QRectF(11, -3, 100, 0));
  });
  expectValues({
      {"Counter.sum(Counter.pair())", "3.5"},
      {"Counter.sum({first: 1})", "0"},
      {"Counter.last(Counter.large())", "0"},
      {"function at(type, offset) { return {paramType: type, paramStart: (start) => start + "
       "offset} }"
       "defineJTStruct('Pair', 4, {first: at('i', 0), second: at('d', 8), over: at('d', 12)});"
       "var p = Counter.pair(); p.first(7.9); p.over(1);"
       "[p.first(), p.second(), p.over(), Counter.sum(p)]",
       "7,2.5,false,9.5"},
      {"CGRectApplyAffineTransform(CGRectFromString('{{1, 2}, {3, 4}}'),"
       "  CGAffineTransformTranslate(CGAffineTransformMakeScale(2, 2), 0.25, 0)).x",
       "2.5"},
      {"UIGraphicsBeginImageContext({width: 4, height: 4});"
       "var png = UIImagePNGRepresentation(UIGraphicsGetImageFromCurrentImageContext());"
       "UIGraphicsEndImageContext(); [png.length() > 0, UIGraphicsGetCurrentContext().isNull()]",
       "true,1"},
  });
}

TEST_F(EngineTest, PointersFillMemoryAndOnlyLiveBlocksAreFreed) {
  expectValues({
      {"var memory = malloc(16), p = createCPoint('int *'); p.copyJTCPoint(memory);"
       "p.setContent_atPlace(7, 3); [p.contentAtPlace(3), Counter.fourth(p)]",
       "7,7"},
      {"p.toAddPlace(3); free(p); p.content()", "7"},
      {"var o = createCPoint('id *'); o.copyJTCPoint(memory); o.setContent('x'); "
       "o.content().toJS()",
       "x"},
      {"free(memory); free(memory); free(nil); var none = createCPoint('unsigned long long*');"
       "none.setContent(1); [none.content(), none.pointType().toJS()]",
       "false,^Q"},
  });
}

TEST_F(EngineTest, BlocksCrossInBothDirections) {
  expectValues({
      {"Counter.fold(block({retType: 'int', extra: 100}, 'NSString *, BOOL', function(text, flag) {"
       "  return blockMap.extra + text.length() * 10 + flag + arguments.length }))",
       "143"},
      {"Counter.fold(block('a,b,c,d,e', function() {}))", "-1"},
      {"Counter.doubler()(21)", "42"},
      {"var steps = []; OCTry_Catch_Final("
       "  block(() => sectionFun(() => sectionBlock(() => OCThrow('Name', nil)))),"
       "  block('id', (e) => { steps.push(JSON.stringify(e.toJS())) }),"
       "  block(() => { steps.push('end') })); steps",
       R"({"name":"Name"},end)"},
  });
}

TEST_F(EngineTest, SectionsFollowTheirStepsAndCallWithoutTheLock) {
  run(R"(defineClass('Counter', {name: function() {
    var trail = [], rounds = 0;
    return sectionFun(() => sectionBlock('again', () => { trail.push(++rounds) })
      .sectionBlock(() => rounds < 2 ? sectionNext('again') : 'dropped')
      .sectionBlock(() => sectionOCCall(Counter, 'isLocked', []).then((held) => held + 5)
                              .then((number) => { trail.push(number, Counter.isLocked()) }))
      .sectionBlock(() => sectionOCRunBlock(Counter.doubler(), [4]).then((n) => { trail.push(n) }))
      .sectionBlock(() => sectionOCRunBlock(block('int', (n) => n + 1), [8])
                              .then((n) => sectionOver(trail.join(' ') + ' ' + n)))
      .sectionBlock(() => 'never'));
  }}))");
  inApp([&] { EXPECT_EQ(nameOf(counter), "1 2 5 1 8 9"); });
}

TEST_F(EngineTest, QueuesRunBlocksWhileAnotherScriptSleeps) {
  run(R"(
    var trail = [], note = (word) => block(() => { trail.push(word) });
    var queue = dispatch_queue_create('q', DISPATCH_QUEUE_SERIAL), group = dispatch_group_create();
    dispatch_after(dispatch_time(DISPATCH_TIME_NOW, 5e9), queue, note('late'));
    dispatch_group_async(group, queue, note('first'));
    dispatch_group_notify(group, dispatch_get_main_queue(), note('done'));
    dispatch_apply(2, dispatch_get_global_queue(0, 0), block('size_t', (i) => { trail.push(i) }));
    ocSleep(1);
    OCsynchronized(group, note('slept')))");
  machine.runFor(3s);
  EXPECT_EQ(run("trail"), "0,1,slept,first,done");
  machine.runFor(2s);
  EXPECT_EQ(run("trail[5]"), "late");
}

TEST_F(EngineTest, AProgramCanBeKilledInsideAScript) {
  machine.post(program, [] { JTOCEngine::evaluateScript("ocSleep(10); console.log('woke')"); });
  machine.runFor(1s);
  machine.kill(program);
  program = machine.start("again");
  start();
  machine.runFor(20s);
  EXPECT_THAT(listener->log, IsEmpty());
}

TEST_F(EngineTest, ClearingMemoryReleasesWhatScriptsHaveDropped) {
  run("var kept = Counter.new(), weakKept = weak(kept);"
      "var dropped = Array.from({length: 50}, () => weak(Counter.new())); clearJSMemory()");
  machine.runFor(2s);
  // The collector takes any word on a stack for a reference, so a few may stay.
  expectValues({{"dropped.filter((each) => strong(each)).length < 10", "true"},
                {"strong(weakKept).isSameObj(kept)", "1"}});
}

TEST(EngineThreadsTest, RealThreadsEnterOneAtATime) {
  constexpr int kThreads = 8;
  constexpr int kCalls = 300;
  openCounter();
  Fixora::shareInstance()->startJTEngine();
  Fixora::shareInstance()->addDEDaduvWithJScript(
      "defineClass('Counter', {add: function(n) { return self.ORIGadd(n + 1) }})", true);
  const auto counter = std::make_shared<Counter>();
  std::array<base::Signal, kThreads> ended;
  for (const base::Signal& end : ended) {
    platform::Queue::global().async([counter, end] {
      for (int call = 0; call < kCalls; ++call) counter->add(1);
      ScriptContext::shared().collectGarbage();
      end.raise();
    });
  }
  for (const base::Signal& end : ended) end.wait();
  EXPECT_EQ(counter->total, 2 * kThreads * kCalls);
}

}  // namespace
}  // namespace patch
