// The system inside a Java program, which has no main thread of ours: it runs on a thread of its own, without user
// interface. For any thread but that one.
#pragma once

/// Does nothing when the system runs already, as in the program that hosts Java.
bool startForJavaProgram();

/// Natives fail from then on. Does nothing unless `startForJavaProgram` has started the system.
void stopForJavaProgram();
