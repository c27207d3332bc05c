#include "services/mirroring/db_mirror_manager.h"

#include "services/classes_error.h"

CDBMirrorManager* CDBMirrorManager::getInstance() {
  static CDBMirrorManager instance;
  return &instance;
}

template <class Operation, class... Arguments>
bool CDBMirrorManager::forward(Operation operation, const Arguments&... arguments) {
  const auto service = handler();
  if (!service) return fail(ClassesError::kNoHandler);
  return (service.get()->*operation)(arguments...);
}

bool CDBMirrorManager::getMirrors(IPack* /*request*/, IPack** reply) {
  const auto service = handler();
  return service ? service->getMirrors(reply) : handlers::answerEmptyList(reply);
}

bool CDBMirrorManager::getCatalogName(IPack* request, IPack** reply) {
  return handlers::answerClassName(handler(), request, reply);
}

bool CDBMirrorManager::getCatalogData(IPack* request, IPack** reply) {
  return handlers::answerClassData(handler(), request, reply);
}

bool CDBMirrorManager::getMirrorInfo(const GUID& catalog, IPack** info) {
  return forward(&CDBMirrorHandler::getMirrorInfo, catalog, info);
}

bool CDBMirrorManager::startMirroring(const GUID& catalog, const GUID& mode, IPack* configuration,
                                      bool fullCopyFollows) {
  return forward(&CDBMirrorHandler::startMirroring, catalog, mode, configuration, fullCopyFollows);
}

bool CDBMirrorManager::initialCopyDone(const GUID& catalog, bool complete) {
  return forward(&CDBMirrorHandler::initialCopyDone, catalog, complete);
}

bool CDBMirrorManager::stopMirroring(const GUID& catalog, bool copyFailed) {
  return forward(&CDBMirrorHandler::stopMirroring, catalog, copyFailed);
}

bool CDBMirrorManager::restartMirroring(const MirroringData& data, IPack* configuration, IDatabase* database) {
  return forward(&CDBMirrorHandler::restartMirroring, data, configuration, database);
}

bool CDBMirrorManager::itemAdded(const GUID& catalog, const MirrorItem& item, IPack* content) {
  return forward(&CDBMirrorHandler::itemAdded, catalog, item, content);
}

bool CDBMirrorManager::itemChanged(const GUID& catalog, const MirrorItem& item, IPack* content) {
  return forward(&CDBMirrorHandler::itemChanged, catalog, item, content);
}

bool CDBMirrorManager::itemDeleted(const GUID& catalog, const MirrorItem& item) {
  return forward(&CDBMirrorHandler::itemDeleted, catalog, item);
}
