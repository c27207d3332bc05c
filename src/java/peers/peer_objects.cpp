// Also built into the program that hosts Java, whose natives make these objects too.
#include "java/peers.h"

#include "interfaces/fields/common_fields.h"
#include "model/categories/category.h"
#include "model/fields/field_definition.h"
#include "model/fields/string_enum.h"
#include "model/record/field_list.h"
#include "model/record/record.h"

namespace {

/// Java objects for the constructor of another one, which are given back with the scope.
class LocalObjects {
 public:
  explicit LocalObjects(JNIEnv* env) : env_(env), framed_(env->PushLocalFrame(8) == 0) {}
  LocalObjects(const LocalObjects&) = delete;
  LocalObjects& operator=(const LocalObjects&) = delete;
  ~LocalObjects() {
    if (framed_) env_->PopLocalFrame(nullptr);
  }

  explicit operator bool() const { return framed_; }
  jobject leaveWith(jobject result) {
    framed_ = false;
    return env_->PopLocalFrame(result);
  }

 private:
  JNIEnv* env_;
  bool framed_;
};

}  // namespace

jobject PeerClass<CCategory>::newObject(JNIEnv* env, CCategory* category) {
  int32_t id = 0;
  return category->getID(&id) ? newPeerObject<Class>(env, category, jint{id}) : nullptr;
}

jobject PeerClass<CRecord>::newObject(JNIEnv* env, CRecord* record) {
  int32_t id = 0;
  return record->getID(&id) ? newPeerObject<Class>(env, record, jint{id}) : nullptr;
}

jobject PeerClass<CStringEnum>::newObject(JNIEnv* env, CStringEnum* entry) {
  int32_t id = 0;
  uint8_t language = 0;
  if (!entry->getID(&id) || !entry->getLanguageID(&language)) return nullptr;
  return newPeerObject<Class>(env, entry, jint{id}, jint{language});
}

jobject PeerClass<CFieldDefinition>::newObject(JNIEnv* env, CFieldDefinition* definition) {
  BaseType type{};
  GUID uid;
  int32_t shortID = 0;
  LocalObjects locals(env);
  jobject id = nullptr;
  if (!locals || !definition->getFieldType(&type) || !definition->getFieldUID(&uid) ||
      !definition->getShortID(&shortID) || !to_jGUID(env, uid, &id)) {
    return nullptr;
  }
  return locals.leaveWith(newPeerObject<Class>(env, definition, static_cast<jint>(type), id, jint{shortID}));
}

jobject PeerClass<CFieldListEntry>::newObject(JNIEnv* env, CFieldListEntry* entry) {
  GUID field;
  CLSID module;
  BaseType type{};
  CXString moduleName, fieldName, categoryName;
  if (!entry->getFieldUID(&field) || !entry->getModuleClassUID(&module) || !entry->getFieldType(&type) ||
      !entry->getModuleName(&moduleName) || !entry->getName(&fieldName) ||
      (field == record_field_uid::kCategories && !entry->getDefaultMasterCategoryName(&categoryName))) {
    return nullptr;
  }
  LocalObjects locals(env);
  jobject ids[2] = {};
  jstring names[3] = {};
  if (!locals || !to_jGUID(env, module, &ids[0]) || !to_jGUID(env, field, &ids[1]) ||
      !to_jstring(env, moduleName, &names[0]) || !to_jstring(env, fieldName, &names[1]) ||
      (!categoryName.isEmpty() && !to_jstring(env, categoryName, &names[2]))) {
    return nullptr;
  }
  return locals.leaveWith(
      newPeerObject<Class>(env, entry, ids[0], ids[1], static_cast<jint>(type), names[0], names[1], names[2]));
}
