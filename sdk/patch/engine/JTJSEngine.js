// The prelude: the globals that patch scripts are written against. It runs once, as it stands; in
// patch scripts every ".name(" has become '.__c("name")('.
//
// A native object is a wrapper record, {__obj, __clsName}; a class is {__isCls, __clsName}; nil is
// false. The globals named _OC_ are the native side (JTOCEngine.cpp).
var global = this;

(function () {
  'use strict';

  const TAG = '__OC_SectionTag__';
  const NEXT = '__OC_SectionNext_';
  const FIRST_STEP = '__OC_SectionFun_';
  // As the last argument of a block: the caller will run the section that it returns.
  const NATIVE_CALL = '__jsBlock_OCCallJSBlock__';
  const SECTION_CALL = '__OC_SectionOCRunBlock__';

  const isObject = (value) => typeof value === 'object' && value !== null;
  const isNative = (value) => value.__obj !== undefined || value.__clsName !== undefined;
  const classReference = (name) => ({ __isCls: 1, __clsName: name });
  const bound = (action, receiver) => (...args) => Reflect.apply(action, receiver, args);

  function constant(name, read) {
    Object.defineProperty(global, name, { get: read });
  }

  /** Runs the action with some globals set, and restores them however it ends. */
  function withGlobals(values, action) {
    const saved = {};
    for (const name of Object.keys(values)) saved[name] = global[name];
    Object.assign(global, values);
    try {
      return action();
    } finally {
      Object.assign(global, saved);
    }
  }

  Object.assign(global, { self: undefined, callStack: undefined, blockMap: undefined });

  // ---- Values.

  function _formatOCToJS(value) {
    if (typeof value === 'boolean') return value ? 1 : 0;
    if (!isObject(value) || value.__isCls) return value;
    if (value.__isNil) return false;
    if (value.__obj) return value.__structTypeKey ? withFields(value) : value;
    if (value.__boxingBlock) return functionOfBlock(value.__boxingBlock);
    if (Array.isArray(value)) return value.map(_formatOCToJS);
    const converted = {};
    for (const key of Object.keys(value)) converted[key] = _formatOCToJS(value[key]);
    return converted;
  }

  function checkAndChangeJSObjToOCObj(value) {
    return isObject(value) && !isNative(value) && !value[TAG] ? JSObjToOCObj(value) : value;
  }

  constant('YES', () => 1);
  constant('NO', () => 0);
  constant('nil', () => false);
  constant('nsnull', () => _OC_null);
  global.isNSNull = (value) => isObject(value) && value.__isNull === true;
  global.isNSNil = (value) => isObject(value) && value.__isNil === true;
  global.NSNotFound = _OC_NSNotFound;
  global.isNSNotFound = (number) => _OC_isNSNotFound(number);
  global.console = { log: _OC_log };
  global.clearJSMemory = () => _OC_clearJSMemory();

  // ---- Calls.

  function callStackText() {
    if (!global.callStack) return '';
    const line = ({ runFunObj }) => `\t[${runFunObj.clsNames} ${runFunObj.ocMethodName}]\n`;
    return '\noc callStack:\n' + global.callStack.map(line).reverse().join('');
  }

  /** The class of the running script method, when the receiver is its self. */
  function runningClass(receiver) {
    const entry = global.callStack && global.callStack[global.callStack.length - 1];
    const isSelf = entry && entry.self.__obj === receiver.__obj &&
        entry.self.__clsName === receiver.__clsName;
    return isSelf ? entry.runFunObj.clsNames : undefined;
  }

  function describeCall(onInstance, onClass, receiver, name, args) {
    const rest = [name, args || [], receiver.__isSuper, runningClass(receiver)];
    return receiver.__obj ? onInstance(receiver.__obj, ...rest)
                          : onClass(receiver.__clsName, ...rest);
  }

  function _methodFunc(receiver, name, args) {
    return _formatOCToJS(describeCall(_OC_callI, _OC_callC, receiver, name, args));
  }

  function refused(reason, name, type, answer) {
    _OC_throw_JTException(`<in js> ${reason} can't call ${name} ${callStackText()}`, type);
    return () => answer;
  }

  function scriptMember(receiver, name) {
    if (typeof receiver[name] === 'function') return bound(receiver[name], receiver);
    if (name === 'toJS') return () => receiver;
    if (name === 'toOC') return () => JSObjToOCObj(receiver);
    console.log(String(receiver), ` can't call ${name} ${callStackText()}`);
    throw new TypeError(`${name} is not a function`);
  }

  function nativeMember(receiver, name) {
    if (name === 'toOC') return () => receiver;
    if (name === 'super') return () => ({ ...receiver, __isSuper: 1 });
    return (...args) => _methodFunc(receiver, name, args);
  }

  function dispatch(receiver, name) {
    if (typeof receiver === 'number') return refused('js Exception: Number', name, 1, 0);
    if (receiver === true) return refused('js Exception: js true', name, 1, 0);
    if (receiver === undefined) return refused('js Exception: undefined', name, 1, 0);
    if (receiver === false) return refused('nil', name, 6, false);
    if (name === 'jsCallOCByString') return (computed) => dispatch(receiver, computed);
    const isScriptSide = receiver.__clsName === 'JTStruct' || !isNative(receiver);
    return isScriptSide ? scriptMember(receiver, name) : nativeMember(receiver, name);
  }

  // Not enumerable, so that no walk over an object's members meets it.
  Object.defineProperty(Object.prototype, '__c', {
    value: function (name) { return dispatch(this, name); },
  });

  // ---- Classes.

  global.require = function (names) {
    let last;
    for (const name of names.split(',').map((part) => part.trim())) {
      if (!global[name]) global[name] = classReference(name);
      last = global[name];
    }
    return last;
  };

  /** What the native side calls, with the receiver first. */
  function methodWrapper(record) {
    const wrapper = (...values) => {
      const [receiver, ...args] = values.map(_formatOCToJS);
      const self = record.isInstMethod ? receiver : classReference(record.clsNames);
      const entry = { self, jsMethodName: record.jsMethodName, runFunObj: record };
      const callStack = [...(global.callStack || []), entry];
      const run = record.runFun;
      return checkAndChangeJSObjToOCObj(withGlobals({ self, callStack }, () => run(...args)));
    };
    wrapper.runFunObj = record;
    return wrapper;
  }

  function methodTable(methods, clsNames, isInstMethod) {
    const table = {};
    for (const [jsMethodName, member] of Object.entries(methods || {})) {
      const [jsmethodSignature, runFun] = Array.isArray(member) ? member : [undefined, member];
      const paramNumber = runFun.length;
      const ocMethodName = _OC_JTNameRule(jsMethodName, paramNumber);
      table[jsMethodName] = [paramNumber, methodWrapper({
        runFun, paramNumber, clsNames, jsMethodName, isInstMethod, ocMethodName, jsmethodSignature,
      })];
    }
    return table;
  }

  global.defineClass = function (declaration, instanceMethods, classMethods) {
    const text = declaration.replace(/\s/g, '');
    const name = text.split(/[:<]/)[0];
    const defined = _OC_defineClass(text, methodTable(instanceMethods, name, true),
                                    methodTable(classMethods, name, false));
    return require(defined.cls);
  };

  global.getMethodSignature = (className, selector, isClassSelector) =>
    _OC_getMethodSignature(selector, className, isClassSelector);

  constant('allPatchInfo', () => _OC_allPatchFun());

  global.resetAllPatch = function (isOCRest) {
    if (isOCRest) return;
    for (const { runFunObj: record } of _OC_allPatchFun()) {
      if (!record.existORIG) continue;
      record.runFun = (...args) => sectionFun(() =>
        sectionBlock(() => sectionOCCall(self, 'ORIG' + record.jsMethodName, args)));
    }
  };

  // ---- Blocks.

  function functionOfBlock(box) {
    const target = _OC_getJSRunBlockWithOCBlock(box);
    if (typeof target === 'function') {
      return Object.assign((...args) => target(...args), { __boxingBlock: box, jsCb: target.jsCb });
    }
    const call = (...args) => _formatOCToJS(_OC_runBlock(box, args));
    return Object.assign(call, { __boxingBlock: box, ocCb: box });
  }

  /** block([variables], [parameter types], callback) */
  global.block = function (...parts) {
    const jsCb = parts.pop();
    const argTypes = parts.find((part) => typeof part === 'string') || '';
    const varInfo = parts.find(isObject) || {};
    const weakSelf = global.self ? weak(global.self) : false;
    const call = function (...args) {
      const runsSections = ![NATIVE_CALL, SECTION_CALL].includes(args[args.length - 1]);
      if (!runsSections) args.pop();
      const globals = { blockMap: { ...varInfo }, self: weakSelf && strong(weakSelf) };
      const result = withGlobals(globals, () => jsCb.apply(this, args.map(_formatOCToJS)));
      const isSection = runsSections && isObject(result) && result[FIRST_STEP];
      return checkAndChangeJSObjToOCObj(isSection ? _OC_runSectionInJSBlock(result) : result);
    };
    return Object.assign(call, { argTypes, retType: varInfo.retType, jsCb });
  };

  // ---- Structures and pointers.

  const structures = new Map();

  global.defineJTStruct = function (typeTag, structSize, structParamInfo) {
    if (typeTag === undefined || structSize === undefined) return false;
    const structTypeKey = (Array.isArray(typeTag) ? 'hash: ' : 'type: ') + typeTag;
    structures.set(structTypeKey,
                   { structTypeKey, structSize, structParamInfo: structParamInfo || {} });
    return true;
  };

  global._JS_readJTStructInfo = (structType, hashArray) =>
    structures.get('hash: ' + hashArray) || structures.get('type: ' + structType) ||
    { structSize: 512 };

  /** Gives the record one accessor for each declared field. */
  function withFields(record) {
    const fields = structures.get(record.__structTypeKey).structParamInfo;
    for (const [name, field] of Object.entries(fields)) {
      if (!field.paramType) continue;
      record[name] = (value) => {
        const place = field.paramStart(record.__structPointStart);
        if (value === undefined) {
          return _methodFunc(record, 'readParamByPlace:withParamName:', [place, name]);
        }
        _methodFunc(record, 'writeParamByPlace:withParamName:withValue:', [place, name, value]);
        return value;
      };
    }
    return record;
  }

  global.createCPoint = function (pointType) {
    const pointers = classReference('JTCPoint');
    const type = _methodFunc(pointers, 'translatePointTypeFromCommonType:', [pointType]);
    return _methodFunc(pointers, 'jtCPointWithPointType:', [type]);
  };

  // ---- Sections (Sections.cpp runs them).

  let stepCount = 0;
  let previousStep;

  global.sectionFun = function (build) {
    stepCount = 0;
    previousStep = undefined;
    return build();
  };

  function addStep(chain, parts) {
    const action = parts.pop();
    const name = parts[0] || '__OC_SectionBlock_' + stepCount++;
    const { self, callStack } = global;
    const step = () => {
      const result = withGlobals({ self, callStack }, action);
      if (isObject(result) && result[TAG]) return result;
      return step.defaultNext || checkAndChangeJSObjToOCObj(result);
    };
    if (chain[FIRST_STEP]) previousStep.defaultNext = sectionNext(name);
    else chain[FIRST_STEP] = name;
    chain[name] = previousStep = step;
    return chain;
  }

  global.sectionBlock = function (...parts) {
    const chain = { [TAG]: 'sectionBlock' };
    chain.sectionBlock = (...further) => addStep(chain, further);
    chain.getSectionBlock = () => chain;
    return addStep(chain, parts);
  };

  global.sectionNext = (name) => ({ [TAG]: 'next', [NEXT]: name });
  global.sectionArgs = (...values) => values;
  global.sectionOver = (value) =>
    ({ [TAG]: 'over', __OC_SectionOver: 'y', ret: checkAndChangeJSObjToOCObj(value) });

  function describedCall(members, next, convert) {
    const call = { ...members, [NEXT]: isObject(next) ? next[NEXT] : next };
    call.completeFuns = [convert];
    call.then = (complete) => {
      call.completeFuns.push((result) => complete(result));
      return call;
    };
    return call;
  }

  global.sectionOCCall = function (receiver, name, args, next) {
    const call = describeCall(_OC_Section_CallI, _OC_Section_CallC, receiver, name, args);
    return describedCall({ [TAG]: 'ocCall', __OC_SectionOCCall_: call }, next, _formatOCToJS);
  };

  global.sectionOCRunBlock = function (target, args, next) {
    const values = args || [];
    const run = target.jsCb ? () => target(...values, SECTION_CALL)
                            : { ocBlock: target.ocCb, args: values };
    const members =
        { [TAG]: 'ocRunBlock', blockFrom: target.jsCb ? 'js' : 'oc', __OC_SectionOCRunBlock: run };
    return describedCall(members, next, target.jsCb ? (result) => result : _formatOCToJS);
  };

  // ---- The C functions: class methods of JTCFunSet.

  const functionSet = classReference('JTCFunSet');
  const CONSTANTS = [
    'DISPATCH_QUEUE_SERIAL', 'DISPATCH_QUEUE_CONCURRENT', 'DISPATCH_QUEUE_PRIORITY_HIGH',
    'DISPATCH_QUEUE_PRIORITY_DEFAULT', 'DISPATCH_QUEUE_PRIORITY_LOW',
    'DISPATCH_QUEUE_PRIORITY_BACKGROUND', 'DISPATCH_TIME_NOW', 'DISPATCH_TIME_FOREVER',
  ];
  // Each global has the name of its selector, without the colons.
  const SELECTORS = [
    'UIGraphicsGetCurrentContext', 'UIGraphicsBeginImageContext:',
    'UIGraphicsBeginImageContextWithOptions:::', 'UIGraphicsGetImageFromCurrentImageContext',
    'UIGraphicsEndImageContext', 'UIImageJPEGRepresentation::', 'UIImagePNGRepresentation:',
    'CGRectFromString:', 'CGSizeFromString:', 'CGPointFromString:', 'CGVectorFromString:',
    'CGAffineTransformMakeTranslation::', 'CGAffineTransformMakeRotation:',
    'CGAffineTransformMakeScale::', 'CGAffineTransformTranslate:::', 'CGAffineTransformScale:::',
    'CGAffineTransformRotate::', 'CGRectApplyAffineTransform::', 'CGContextConcatCTM::',
    'dispatch_queue_create::', 'dispatch_get_main_queue', 'dispatch_get_global_queue::',
    'dispatch_set_target_queue::', 'dispatch_time::', 'dispatch_after:::', 'dispatch_group_create',
    'dispatch_group_async:::', 'dispatch_group_notify:::', 'dispatch_group_wait::',
    'dispatch_async::', 'dispatch_sync::', 'dispatch_apply:::',
    'malloc:', 'free:', 'isClassExistByString:', 'JSObjToOCObj:', 'ocSleep:',
    ...CONSTANTS.map((name) => 'get' + name),
  ];
  const RENAMED = {
    weak: 'createWeakObj:',
    strong: 'readObjFromWeakObj:',
    OCsynchronized: 'synchronizedOnObject::',
    OCTry_Catch_Final: 'ocTry:::',
  };

  function defineCFunction(name, selector) {
    const method = selector.includes(':') ? selector : selector.replace(/_/g, '__');
    global[name] = (...args) => _methodFunc(functionSet, method, args);
    global['sectionCFun_' + name] = (args, next) => sectionOCCall(functionSet, method, args, next);
  }

  for (const selector of SELECTORS) defineCFunction(selector.replace(/:/g, ''), selector);
  for (const [name, selector] of Object.entries(RENAMED)) defineCFunction(name, selector);
  for (const name of CONSTANTS) global[name] = global['get' + name]();

  global.OCThrow = function (name, reason) {
    const exception = _methodFunc(classReference('NSException'),
                                  'exceptionWithName:reason:userInfo:', [name, reason, nil]);
    return sectionOCCall(functionSet, 'ocThrow:', [exception]);
  };
})();
