// Looks for key storages on behalf of both models, which show the same ones at any time.
#pragma once

#include <memory>
#include <vector>

#include "core/keys/storagesmanager.h"
#include "gui/shared/worker.h"

class StorageFinder : public QObject {
    Q_OBJECT

public:
    using Storages = std::vector<StoragesManager::StorageInfo>;

    /// The one of the process, which ends with its last user.
    static std::shared_ptr<StorageFinder> shared();

    /// Looks once for all who ask before the event loop goes on.
    void look();

signals:
    void found(const StorageFinder::Storages& storages);

private:
    bool asked_ = false;
    Worker worker_;
};
