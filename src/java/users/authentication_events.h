#pragma once

#include "base/java/java_values.h"

/// Makes the Java `AuthenticationManager` hear what others change among the users, roles and user fields.
bool listenToAuthenticator(jni::This& object);
